// What the workers of all tests have in common: when they end.
#pragma once
#include <ctime>
#include <optional>

#include "fc/diag/request.h"

constexpr int kNoVerdict = -1;  // of a run that ended before it had tested anything

bool test_is_stopped();  // by the abort key, the on-error policy or a signal
void stop_test();

class TestRun {
  public:
    TestRun(const char* worker, const DiagTestRequest& request);

    bool goes_on() const;  // not stopped, and iterations are left
    void count_iteration() { ++done_; }
    void obey_abort_key() const;

    u64 done() const { return done_; }
    double seconds() const;

  private:
    const char* worker_;
    std::optional<u64> iterations_;  // nothing: without end
    u64 done_ = 0;
    int abort_key_;
    std::time_t start_;
};
