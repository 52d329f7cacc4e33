#include "scripts/referee/verdict.h"

const char* words_for(PlayResult result) {
    switch (result) {
        case PlayResult::none: break;
        case PlayResult::ball: return "볼";
        case PlayResult::strike: return "스트라이크";
        case PlayResult::swing_missed: return "헛스윙";
        case PlayResult::strikeout: return "삼진!";
        case PlayResult::walk: return "볼넷";
        case PlayResult::foul: return "파울";
        case PlayResult::hit_by_pitch: return "몸에 맞는 공";
        case PlayResult::hit_ball: return "몸에 맞음  볼";
        case PlayResult::hit_strike: return "몸에 맞음  스트라이크";
        case PlayResult::hit_strikeout: return "몸에 맞음  삼진";
        case PlayResult::home_run: return "홈런";
        case PlayResult::one_base: return "볼 데드! 1베이스 진루";
        case PlayResult::two_bases: return "볼 데드! 2베이스 진루";
        case PlayResult::overran_first: return "1루로 귀루";
        case PlayResult::side_retired: return "공수 교대";
        case PlayResult::over: return "플레이 종료";
        case PlayResult::time_called:
        case PlayResult::runner_stays: return "타임";
        case PlayResult::picked_off: return "견제 아웃";
        case PlayResult::back_in_time: return "귀루, 세이프!";
        case PlayResult::challenge_over: return "도전 종료";
        case PlayResult::batted: return "타구";
        case PlayResult::grounder: return "땅볼";
        case PlayResult::liner: return "라인드라이브";
        case PlayResult::fly: return "뜬공";
        case PlayResult::off_wall: return "펜스 타구";
        case PlayResult::out: return "아웃";
        case PlayResult::hit: return "안타";
        case PlayResult::safe: return "세이프";
        case PlayResult::caught: return "포구 성공";
        case PlayResult::missed: return "포구 실패";
        case PlayResult::thrown_out: return "도루 저지! 아웃!";
    }
    return "";
}
