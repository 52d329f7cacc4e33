// Lets the game start without a connection. The page keeps a build once it has all of it (start.js); this hands it out.
// The page and what the home screen knows of it are asked for anew each time, so that a new build is found.
'use strict';

const PATIENCE = 4000;  // ms until a connection that hangs counts as none

self.addEventListener('install', () => self.skipWaiting());
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()));

async function newest(request) {
    const kept = await caches.match(request.mode === 'navigate' ? './' : request);
    if (!kept) return fetch(request);
    const late = new Promise(resolve => setTimeout(resolve, PATIENCE));
    const reply = await Promise.race([fetch(request).catch(() => null), late]);
    return reply && reply.ok ? reply : kept;
}

self.addEventListener('fetch', event => {
    const { request } = event, { scope } = self.registration;
    if (request.method !== 'GET' || !request.url.startsWith(scope)) return;
    const name = request.url.slice(scope.length);
    if (/^build_\w+\/(game|later|unpacker)/.test(name)) return;  // start.js has looked already
    if (name.startsWith('build_')) event.respondWith(caches.match(request).then(kept => kept || fetch(request)));
    else if (request.mode === 'navigate' || ['', 'game.webmanifest'].includes(name)) event.respondWith(newest(request));
});
