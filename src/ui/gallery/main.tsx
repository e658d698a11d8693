/** Starts the developers' page of controls. Only the development server serves it, at /kit.html. */

import { createRoot } from 'react-dom/client';
import '../look/theme.css';
import { Gallery } from './gallery.tsx';

createRoot(document.getElementById('root')!).render(<Gallery />);
