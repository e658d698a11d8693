/** 2D matrices in the PDF convention: a point is a row vector, `multiplyMatrix(a, b)` applies `a` first. */

import { formatPdfNumber } from '../content/content-write.ts';

export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];
export type Point = readonly [x: number, y: number];

export const IDENTITY_MATRIX: Matrix = [1, 0, 0, 1, 0, 0];

export function multiplyMatrix(m: Matrix, n: Matrix): Matrix {
  return [
    m[0] * n[0] + m[1] * n[2],
    m[0] * n[1] + m[1] * n[3],
    m[2] * n[0] + m[3] * n[2],
    m[2] * n[1] + m[3] * n[3],
    m[4] * n[0] + m[5] * n[2] + n[4],
    m[4] * n[1] + m[5] * n[3] + n[5],
  ];
}

export function transformPoint([a, b, c, d, e, f]: Matrix, [x, y]: Point): Point {
  return [a * x + c * y + e, b * x + d * y + f];
}

export function invertMatrix([a, b, c, d, e, f]: Matrix): Matrix {
  const det = a * d - b * c;
  if (!(Math.abs(det) >= 1e-12)) throw new Error('Diese Platzierung lässt sich nicht umkehren.');
  return [d / det, -b / det, -c / det, a / det, (c * f - d * e) / det, (b * e - a * f) / det];
}

export function translationMatrix(x: number, y: number): Matrix {
  return [1, 0, 0, 1, x, y];
}

export function translateMatrix(matrix: Matrix, dx: number, dy: number): Matrix {
  return multiplyMatrix(matrix, translationMatrix(dx, dy));
}

export function scaleAboutPoint(matrix: Matrix, scale: number, [x, y]: Point): Matrix {
  const scaled = multiplyMatrix(translateMatrix(matrix, -x, -y), [scale, 0, 0, scale, 0, 0]);
  return translateMatrix(scaled, x, y);
}

function matrixOperands(matrix: Matrix): string {
  return matrix.map(formatPdfNumber).join(' ');
}

export function cmOperator(matrix: Matrix): string {
  return `${matrixOperands(matrix)} cm`;
}
