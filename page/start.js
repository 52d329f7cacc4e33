// Loads the game into the page and starts it. GAME says what belongs to this build: {build, texts, files: {name:
// bytes}, packs: [name], later: [name]}; the later packs come while the lobby is seen. All files of a build lie in a
// folder named after it, so two builds never mix.
const element = id => document.getElementById(id);
const address = name => `${GAME.build}/${name}`;
const phone = matchMedia('(pointer: coarse)'), portrait = matchMedia('(orientation: portrait)');

// --- what the page says

const language = /^zh-(TW|HK|Hant)/.test(navigator.language) ? 'zh_TW'
    : { ko: 'ko', ja: 'ja', zh: 'zh_CN' }[navigator.language.slice(0, 2)] || 'en';
const say = text => (GAME.texts[text] && GAME.texts[text][language]) || text;

function show(share) {
    element('share').textContent = `${Math.floor(share * 100)}%`;
    element('done').style.width = `${share * 100}%`;
}

let halted = false;
function begin(phase) {
    if (!halted) element('phase').textContent = say(phase);
}

// The first reason stays: what follows comes of it.
function halt(phase, hint, button = '다시 열기') {
    if (halted) return;
    halted = true;
    element('cover').className = 'halted';
    element('phase').textContent = say(phase);
    element('hint').textContent = say(hint);
    element('again').textContent = say(button);
    element('again').hidden = false;
}
const MAKE_ROOM = '다른 앱과 탭을 닫은 뒤 다시 열어 주세요. 저장된 곳부터 이어집니다.';
const halt_for_memory = () => halt('기기의 메모리가 부족합니다', MAKE_ROOM);

// --- its files

const kept = async () => (self.caches ? caches.open(`game ${GAME.build}`) : null);

async function load(name, received, signal) {
    const cache = await kept().catch(() => null);
    const held = cache && await cache.match(address(name));
    const reply = held || await fetch(address(name), { signal });
    if (reply.status === 404) throw new Error('another build');
    if (!reply.ok) throw new Error(`${name}: ${reply.status}`);
    const bytes = new Uint8Array(GAME.files[name]);
    const reader = reply.body.getReader();
    for (let at = 0; ;) {
        const { done, value } = await reader.read();
        if (done && at === bytes.length) break;
        if (done || at + value.length > bytes.length) throw new Error(`${name} is not whole`);
        bytes.set(value, at);
        at += value.length;
        received(value.length);
    }
    // Where there is no room for it the game runs all the same, with a connection.
    if (cache && !held) await cache.put(address(name), new Response(bytes)).catch(() => {});
    return bytes;
}

// What is needed without a connection is there: from now on this build is the one that then opens.
async function keep_build() {
    const cache = await kept();
    if (!cache) return;
    for (const name of Object.keys(GAME.files)) {
        if (!await cache.match(address(name))) await cache.add(address(name));
    }
    const page = await fetch('./');
    if (!(await page.clone().text()).includes(GAME.build)) return;  // that is the next one already
    await cache.add('game.webmanifest');
    await cache.put('./', page);
    for (const name of await caches.keys()) {
        if (name.startsWith('game ') && name !== `game ${GAME.build}`) await caches.delete(name);
    }
}

// A pack: the length of its table, the table as JSON [[name, bytes]], then the files in that order. Each gets memory of
// its own, which is free again once the game has read what it keeps.
function unpack(pack) {
    const length = new DataView(pack.buffer).getUint32(0, true);
    let at = 4 + length;
    for (const [name, size] of JSON.parse(new TextDecoder().decode(pack.subarray(4, at)))) {
        const path = `/game/${name}`;
        Module.FS.mkdirTree(path.slice(0, path.lastIndexOf('/')));
        Module.FS.writeFile(path, pack.slice(at, at + size), { canOwn: true });
        at += size;
    }
}

// --- what the lobby does without

const SILENCE = 30000, PAUSE = 3000;  // ms: until a connection counts as broken; until it is tried again

async function load_heard(name, received) {
    const stop = new AbortController();
    let silence;
    const heard = bytes => {
        clearTimeout(silence);
        silence = setTimeout(() => stop.abort(), SILENCE);
        received(bytes);
    };
    heard(0);
    try {
        return await load(name, heard, stop.signal);
    } finally {
        clearTimeout(silence);
    }
}

// Each pack is tried until it is there; the game shows how far it is to whoever waits for it.
async function bring_the_rest() {
    const { rest } = Module.host;
    const whole = GAME.later.reduce((sum, name) => sum + GAME.files[name], 0);
    let there = 0;
    for (const name of GAME.later) {
        for (let pack; !pack;) {
            let received = 0;
            try {
                pack = await load_heard(name, bytes => {
                    received += bytes;
                    if (bytes) rest.interrupted = false;
                    rest.share = Math.max(rest.share, 0.99 * (there + received) / whole);
                });
                unpack(pack);
            } catch (error) {
                if (error instanceof RangeError) return halt_for_memory();
                if (error.message === 'another build') return begin_anew();
                rest.interrupted = true;
                await new Promise(resolve => setTimeout(resolve, PAUSE));
            }
        }
        there += GAME.files[name];
    }
    rest.share = 1;
    await keep_build().catch(() => {});
}

// --- the player

// Two open pages would write over each other's player: the second one keeps nothing, and the game says so.
const claim_player = () => new Promise(resolve => {
    if (!navigator.locks) return resolve(true);
    navigator.locks.request('player', { ifAvailable: true }, lock => {
        resolve(lock !== null);
        return lock && new Promise(() => {});  // until the page is closed
    });
});

const read_player = () => new Promise(resolve => {
    const { FS } = Module;
    FS.mkdir('/player');
    FS.mount(FS.filesystems.IDBFS, {}, '/player');
    FS.syncfs(true, error => {
        if (error) console.warn('what was saved cannot be read:', error);
        resolve();
    });
});

// Whether the page came from a game server; nothing where it does not answer.
async function ask_server() {
    const late = new Promise(resolve => setTimeout(resolve, 4000));
    const reply = await Promise.race([fetch('api/battery').catch(() => null), late]);
    return reply ? (reply.headers.get('Content-Type') || '').startsWith('application/json') : undefined;
}

// For the game, which looks for its server there. What was known holds while the server cannot be asked.
function tell_server(plays) {
    if (plays === undefined) return;
    const tls = location.protocol === 'https:';
    const port = location.port || (tls ? 443 : 80);
    const text = plays ? `[server]\nhost="${location.hostname}"\nport=${port}\ntls=${tls}\n` : '';
    Module.FS.writeFile('/player/game_server.cfg', text);
}

// --- what happens to a page

// The card under the picture may be taken away, on phones often while another app is seen. All is saved: begin anew.
function begin_anew() {
    const now = Date.now(), last = Number(sessionStorage.getItem('began anew'));
    if (now - last < 20000) return halt('화면을 그릴 수 없습니다', MAKE_ROOM);
    sessionStorage.setItem('began anew', now);
    location.reload();
}

function when_seen(act) {
    if (!document.hidden) act();
    else document.addEventListener('visibilitychange', act, { once: true });
}

function watch() {
    element('canvas').addEventListener('webglcontextlost', event => {
        event.preventDefault();
        when_seen(begin_anew);
    });
    element('canvas').addEventListener('contextmenu', event => event.preventDefault());
    const failed = reason => {
        console.error(reason);
        if (/memory/i.test(String(reason))) halt_for_memory();
        else halt('게임이 멈췄습니다', '다시 열면 저장된 곳부터 이어집니다.');
    };
    addEventListener('error', event => failed(event.error || event.message));
    addEventListener('unhandledrejection', event => failed(event.reason));
    element('again').addEventListener('click', () => location.reload());
    // A phone's browser gives the game its whole screen, once.
    addEventListener('touchend', () => {
        const page = document.documentElement;
        if (!page.requestFullscreen || matchMedia('(display-mode: fullscreen)').matches) return;
        page.requestFullscreen({ navigationUI: 'hide' })
            .then(() => screen.orientation.lock('landscape')).catch(() => {});
    }, { once: true });
}

// --- the start

const run = bytes => new Promise(resolve => {
    self.Module = {
        canvas: element('canvas'),
        noInitialRun: true,
        instantiateWasm: (imports, take) => {
            WebAssembly.instantiate(bytes, imports).then(made => take(made.instance, made.module));
            bytes = null;  // or the file would stay beside the program
            return {};
        },
        onRuntimeInitialized: resolve,
        host: {
            ownsPlayer: false,
            rest: { share: 0, interrupted: false },
            unpacker: () => new Worker(address('unpacker.js')),
            upright: () => phone.matches && portrait.matches,
            shown: () => { element('cover').className = 'gone'; },
            over: () => halt('게임을 마쳤습니다', ''),
        },
    };
    const script = document.createElement('script');
    script.src = address('game.js');
    document.body.append(script);
});

async function start() {
    document.documentElement.lang = language.replace('_', '-');
    element('turn').textContent = say('휴대폰을 가로로 돌려 주세요');
    begin('게임을 내려받는 중');
    watch();
    if (!document.createElement('canvas').getContext('webgl2'))
        return halt('이 브라우저는 게임의 3D 화면(WebGL 2)을 그리지 못합니다',
                    '브라우저를 최신 버전으로 바꾸거나 다른 브라우저로 열어 주세요.');
    if (navigator.serviceWorker) navigator.serviceWorker.register('worker.js').catch(() => {});

    const server = ask_server();
    const wanted = ['game.wasm', ...GAME.packs];
    const whole = wanted.reduce((sum, name) => sum + GAME.files[name], 0);
    let received = 0;
    const count = bytes => show((received += bytes) / whole);
    let program, packs;
    try {
        [program, ...packs] = await Promise.all(wanted.map(name => load(name, count)));
    } catch (error) {
        if (error instanceof RangeError) return halt_for_memory();
        // The server has a newer build than the page that a cache on the way gave out.
        if (error.message === 'another build') return begin_anew();
        console.error(error);
        return halt('게임을 내려받지 못했습니다', '인터넷 연결을 확인한 뒤 다시 열어 주세요.');
    }
    begin('게임을 여는 중');
    await run(program);
    packs.forEach(unpack);
    Module.host.ownsPlayer = await claim_player();
    await read_player();
    tell_server(await server);
    Module.callMain(['--es', ...(self.switches || [])]);  // a check may have set some
    bring_the_rest();
}

if (location.hostname === 'localhost') location.hostname = '127.0.0.1';  // one address, one player
else start();
