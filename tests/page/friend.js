// One of two friends in their match, for checks: he presses what he reads on the screen, as soon as it is there, and
// leaves to others what he would have to walk for. Time runs `haste` times as fast in his page, frames and all.
self.hasten = haste => {
    const clock = performance.now.bind(performance), began = clock(), frame = 1000 / 60 / haste;
    performance.now = () => began + (clock() - began) * haste;
    let due = began;
    self.requestAnimationFrame = draw => {
        due = Math.max(due + frame, clock());
        return setTimeout(() => draw(performance.now()), due - clock());
    };
    self.cancelAnimationFrame = clearTimeout;
};

self.play = haste => {
    let course;  // the middle of it on the catcher's card, which says where it is until one is chosen
    const PACE = 0.1, HELD = 0.25;  // s of the game between two presses, and of one that is held
    const wait = seconds => new Promise(resolve => setTimeout(resolve, 1000 * seconds / haste));
    const KEYS = { ' ': ['Space', 32], f: ['KeyF', 70], e: ['KeyE', 69], r: ['KeyR', 82] };
    const press = async (key, held = PACE) => {
        const [code, keyCode] = KEYS[key], about = { key, code, keyCode, which: keyCode, bubbles: true };
        dispatchEvent(new KeyboardEvent('keydown', about));
        await wait(held);
        dispatchEvent(new KeyboardEvent('keyup', about));
    };
    const click = async (x, y) => {
        const about = { clientX: x, clientY: y, bubbles: true };
        for (const kind of ['mousemove', 'mousedown', 'mouseup']) {
            Module.canvas.dispatchEvent(new MouseEvent(kind, about));
            await wait(PACE);
        }
    };
    const turn = async () => {
        const seen = JSON.parse(UTF8ToString(Module._host_web_seen()));
        const find = text => seen.find(one => one.texts.includes(text));
        const card = find('코스 선택'), kind = find('직구'), send = find('사인 보내기');
        if (card && kind && send) course = [kind.x - 2.5 * (send.x - kind.x), card.y];
        if (course && kind && send) {
            await click(kind.x, kind.y);
            await click(...course);
            await click(send.x, send.y);
        } else if (find('지금!') || find('투구')) {
            await press(' ');
        } else if (find('송구') || find('놓기')) {
            await press('f', HELD);
        } else if (find('내 공이다! 공을 보며 포구를 꾹 눌러라')) {
            await press('e', HELD);
        }
    };
    let turning, resting = false;
    self.rest = on => {  // done once he holds nothing any longer
        resting = on;
        return turning;
    };
    (async () => {
        for (;;) {
            await (turning = resting ? null : turn());
            await wait(PACE / 4);
        }
    })();
};
