// Serves the exported web build as a host would, with the headers that SQLite needs: node scripts/serve-web.mjs FOLDER [PORT]

import { createReadStream, existsSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'

/**
 * Port 0 lets the system choose a free one, which is why the address is printed only once the
 * server listens.
 */
const [folder = 'dist/web', port = '0'] = process.argv.slice(2)
const root = resolve(folder)
if (!existsSync(join(root, 'index.html'))) {
  console.error(`There is no build in ${root}. "npm run test:browser" makes it.`)
  process.exit(1)
}

const contentTypes = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.wasm': 'application/wasm',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
}

const server = createServer((request, response) => {
  // join resolves any .. in the request, so the comparison with root sees where the path really
  // leads. The separator keeps out a neighbour such as dist/web-old.
  const path = join(root, request.url.split('?')[0])
  const isFile = path.startsWith(root + sep) && existsSync(path) && statSync(path).isFile()
  // Folders and unknown paths get index.html with status 200, so addresses that only the app knows
  // open too. A missing script is therefore answered with HTML.
  const file = isFile ? path : join(root, 'index.html')
  response.writeHead(200, {
    'Content-Type': contentTypes[extname(file)] ?? 'application/octet-stream',
    'Cross-Origin-Opener-Policy': 'same-origin',
    'Cross-Origin-Embedder-Policy': 'credentialless',
  })
  createReadStream(file).pipe(response)
})
server.listen(Number(port), '127.0.0.1', () =>
  console.log(`Serving ${root} on http://127.0.0.1:${server.address().port}`),
)
