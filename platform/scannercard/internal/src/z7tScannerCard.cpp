// A card has no thread: whenever somebody asks, it first catches up with the clock.
#include "z7tScannerCard.h"

#include <algorithm>
#include <chrono>
#include <deque>
#include <mutex>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::microseconds cTick(10);
constexpr size_t cShotsKept = 1000000;
constexpr size_t cErrorsKept = 100;

struct SCommand {
    enum { eFly, eJump, eLaser } kind;
    i32 x, y;
    u32 period;
};

struct SList {
    std::vector<SCommand> commands;
    bool closed = false;
};

struct SCard {
    SList lists[2];
    SList* open = nullptr;
    SList* running = nullptr;
    size_t position = 0;       // in the running list
    Clock::time_point reached; // when the command at that position began
    i32 x = 0, y = 0;          // of the mirrors
    i32 encoders[2] = {};
    std::function<SScannerPlace()> stage;
    std::deque<SScannerShot> shots;

    SList* list(u32 number) { return number == 1 || number == 2 ? &lists[number - 1] : nullptr; }
};

struct SDriver {
    std::mutex mutex;
    SCard cards[cScannerCards];
    std::vector<std::string> errors;
};

// Never destroyed: a program may end while one of its threads still feeds a card.
SDriver& driver()
{
    static SDriver& instance = *new SDriver;
    return instance;
}

i32 withinReach(i32 place, i64 stage)
{
    return i32(std::clamp<i64>(place, stage - cScannerReach, stage + cScannerReach));
}

void perform(SCard& card, const SCommand& command)
{
    if (command.kind == SCommand::eJump) {
        card.x = command.x;
        card.y = command.y;
    } else if (command.kind == SCommand::eLaser) {
        if (card.shots.size() == cShotsKept)
            card.shots.pop_front();
        const SScannerPlace stage = card.stage ? card.stage() : SScannerPlace { card.x, card.y };
        card.shots.push_back({ withinReach(card.x, stage.x), withinReach(card.y, stage.y), command.period });
    }
}

void catchUp(SCard& card)
{
    if (!card.running)
        return;
    const Clock::time_point now = Clock::now();
    for (; card.position < card.running->commands.size(); ++card.position) {
        const SCommand& command = card.running->commands[card.position];
        const Clock::time_point end = card.reached + cTick * (command.kind == SCommand::eLaser ? command.period : 1);
        if (end > now)
            return;
        perform(card, command);
        card.reached = end;
    }
    card.running = nullptr;
}

// The action answers null, or why the card refuses.
template<typename Action>
void withCard(const char* call, u32 number, Action action)
{
    const std::lock_guard lock(driver().mutex);
    const char* error = "there is no such card";
    if (number >= 1 && number <= cScannerCards) {
        SCard& card = driver().cards[number - 1];
        catchUp(card);
        error = action(card);
    }
    if (error && driver().errors.size() < cErrorsKept)
        driver().errors.push_back(std::string(call) + ", card " + std::to_string(number) + ": " + error);
}

const char* whyNotWritable(const SCard& card)
{
    if (!card.open)
        return "no list is open";
    return card.open == card.running ? "the list is running" : nullptr;
}

void append(const char* call, u32 number, const SCommand& command)
{
    withCard(call, number, [&](SCard& card) {
        const char* const error = whyNotWritable(card);
        if (!error)
            card.open->commands.push_back(command);
        return error;
    });
}

} // namespace

void n_get_status(u32 number, u32* status, u32* position)
{
    *status = *position = 0;
    withCard(__func__, number, [&](SCard& card) {
        *status = card.running ? 1 : 0;
        *position = u32(card.position);
        return nullptr;
    });
}

void n_set_start_list_pos(u32 number, u32 list, u32 position)
{
    withCard(__func__, number, [&](SCard& card) -> const char* {
        card.open = card.list(list);
        if (!card.open)
            return "there is no such list";
        if (const char* error = whyNotWritable(card))
            return error;
        if (position < card.open->commands.size())
            card.open->commands.resize(position);
        card.open->closed = false;
        return nullptr;
    });
}

void n_activate_fly_2d(u32 number, double, double)
{
    append(__func__, number, { SCommand::eFly, 0, 0, 0 });
}

void n_jump_abs(u32 number, i32 x, i32 y)
{
    append(__func__, number, { SCommand::eJump, x, y, 0 });
}

void n_laser_on_list(u32 number, u32 period)
{
    append(__func__, number, { SCommand::eLaser, 0, 0, period });
}

void n_set_end_of_list(u32 number)
{
    withCard(__func__, number, [](SCard& card) {
        const char* const error = whyNotWritable(card);
        if (!error)
            std::exchange(card.open, nullptr)->closed = true;
        return error;
    });
}

void n_execute_list(u32 number, u32 list)
{
    withCard(__func__, number, [&](SCard& card) -> const char* {
        if (card.running)
            return "a list is still running";
        if (!card.list(list) || !card.list(list)->closed)
            return "the list isn't closed";
        card.running = card.list(list);
        card.position = 0;
        card.reached = Clock::now();
        return nullptr;
    });
}

void n_get_encoder(u32 number, i32* encoder0, i32* encoder1)
{
    *encoder0 = *encoder1 = 0;
    withCard(__func__, number, [&](SCard& card) {
        *encoder0 = card.encoders[0];
        *encoder1 = card.encoders[1];
        return nullptr;
    });
}

i32 n_get_value(u32 number, u32 signal)
{
    i32 value = 0;
    withCard(__func__, number, [&](SCard& card) {
        if (signal == eScannerMirrorX || signal == eScannerMirrorY)
            value = signal == eScannerMirrorX ? card.x : card.y;
        return nullptr;
    });
    return value;
}

void free_rtc5_dll()
{
    for (u32 number = 1; number <= cScannerCards; ++number) {
        withCard(__func__, number, [](SCard& card) {
            card.open = card.running = nullptr;
            card.lists[0] = card.lists[1] = {};
            return nullptr;
        });
    }
}

std::vector<SScannerShot> scannercard_takeShots(u32 number)
{
    std::vector<SScannerShot> shots;
    withCard(__func__, number, [&](SCard& card) {
        shots.assign(card.shots.begin(), card.shots.end());
        card.shots.clear();
        return nullptr;
    });
    return shots;
}

void scannercard_mount(u32 number, std::function<SScannerPlace()> stage)
{
    withCard(__func__, number, [&](SCard& card) {
        card.stage = std::move(stage);
        return nullptr;
    });
}

std::vector<std::string> scannercard_takeErrors()
{
    const std::lock_guard lock(driver().mutex);
    return std::exchange(driver().errors, {});
}

void scannercard_setEncoders(u32 number, i32 encoder0, i32 encoder1)
{
    withCard(__func__, number, [&](SCard& card) {
        card.encoders[0] = encoder0;
        card.encoders[1] = encoder1;
        return nullptr;
    });
}
