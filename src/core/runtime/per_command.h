// State of a subject that belongs to one command: a request, a list that a parser or a menu page fills. Each
// command finds it as it was when the library was loaded, also after a refused line.
//
//     PerCommand<std::vector<TargetItem>> g_headtargetitemlist;
//     g_headtargetitemlist->push_back(item);
//
// Only for objects that live as long as the library. What a single handler needs is better handed to it.
#pragma once
#include <functional>
#include <new>
#include <utility>

void at_each_command(std::function<void()> reset);
void reset_command_state();  // the common flags, too

// Lists that the one at work changes. A child that another thread forks meanwhile cannot finish the change:
// when it begins to work itself, they are made anew, without a look at what they hold.
//     const AnewInChildren lists(g_MyDeviceList, by_name);
class AnewInChildren {
  public:
    template <typename... List>
    explicit AnewInChildren(List&... lists) {
        (add([&lists] { new (&lists) List; }), ...);
    }

  private:
    static void add(std::function<void()> renew);
};
void begin_anew_in_child();  // with the state of all commands

template <typename State>
class PerCommand {
  public:
    explicit PerCommand(State fresh = {}) : state_(fresh) {
        at_each_command([this, fresh = std::move(fresh)] { state_ = fresh; });
    }
    PerCommand(const PerCommand&) = delete;
    PerCommand& operator=(const PerCommand&) = delete;

    State& operator*() { return state_; }
    State* operator->() { return &state_; }

  private:
    State state_;
    const AnewInChildren anew_{state_};
};
