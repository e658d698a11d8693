/** The interface starts here. */

import { createRoot } from 'react-dom/client';

createRoot(document.getElementById('root')!).render(<h1>Parvela</h1>);
