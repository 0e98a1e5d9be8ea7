// Port tests: each runs on a thread of its own and with its own record of the port, so that the host may
// close the port at once.
#include "base/host.h"
#include "base/thread.h"
#include "nicmgr/api/events.h"
#include "nicmgr/api/port_call.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/nic_calls.h"

using namespace std::chrono_literals;

namespace {
struct LogNames {
    const char *start, *worker;
};
constexpr LogNames kInternalLoop = {"startInternalLoopbackTest", "InternalLoopBackThreadFunction"},
                   kExternalLoop = {"startExternalLoopbackTest", "ExternalLoopBackThreadFunction"},
                   kOnce = {"frStartNoParamTest", "frNoParamTestThreadFunction"};

// What the driver found, as a test's ErrorCode. The loopbacks number "check the cable" and "in progress"
// otherwise, and a result without a code of its own is a failure all the same.
u32 internal_code(u32 result) { return result == 11 ? 10 : result == 10 || result > 14 ? 0 : result; }
u32 external_code(u32 result) { return result == 10 ? 11 : result == 11 ? 10 : result > 11 ? 0 : result; }
u32 hardware_code(u32 result) { return result <= 31 ? result : 0; }
u32 eeprom_code(u32 result) {
    return result == nic::kTestReadFailed    ? 1
           : result == nic::kTestWriteFailed ? 2
           : result == nic::kTestDataDiffer  ? 3
                                             : 0;
}
u32 led_code(u32 result) { return result <= 3 ? result : 1; }
u32 same_code(u32 result) { return result; }

template <const auto& operation>
CV_STATUS run(const std::string& ifname, u32& result) {
    return operation(ifname, result);
}

CV_STATUS run_eeprom_test(const std::string& ifname, u32& result) {
    std::string info;
    const CV_STATUS status = nic::cv_eeprom_test(ifname, result, info);
    if (!status) LOG_INFO("frNoParamTestThreadFunction: cv_eeprom_test() returned info=%s", info.c_str());
    return status;
}

CV_STATUS run_interrupt_test(const std::string& ifname, u32& result) {
    LOG_INFO("frNoParamTestThreadFunction: cv_int_test() prestart");
    const CV_STATUS status = nic::cv_int_test(ifname, result);
    if (!status) LOG_INFO("frNoParamTestThreadFunction: cv_int_test() posttest (SUCCESS)");
    return status;
}

struct TestKind {
    u32 id;
    LogNames names;
    const char* operation;  // for the log
    CV_STATUS (*run)(const std::string& ifname, u32& result);
    u32 (*error_code)(u32 result);
    std::chrono::milliseconds pause{};  // after each cycle of a test that repeats
    Use use = Use::Asks;

    bool repeats() const { return pause > 0ms; }
};

constexpr TestKind kTests[] = {
    {CNA_TEST_EXTERNAL_LOOPBACK, kExternalLoop, "cv_elb_test", run<nic::cv_elb_test>, external_code, 1000ms},
    {CNA_TEST_INTERNAL_LOOPBACK, kInternalLoop, "cv_ilb_test", run<nic::cv_ilb_test>, internal_code, 2600ms},
    {CNA_TEST_HARDWARE, kOnce, "cv_hw_test", run<nic::cv_hw_test>, hardware_code},
    {CNA_TEST_CONTROL_REGISTERS, kOnce, "cv_cr_test", run<nic::cv_cr_test>, same_code},
    {CNA_TEST_EEPROM, kOnce, "cv_eeprom_test", run_eeprom_test, eeprom_code, {}, Use::Writes},
    {CNA_TEST_INTERRUPT, kOnce, "cv_int_test", run_interrupt_test, same_code},
    {CNA_TEST_LINK, kOnce, "cv_link_test", nic::cv_link_test, same_code},
    {CNA_TEST_LED, kOnce, "cv_led_test", run<nic::cv_led_test>, led_code},
};
}  // namespace

class PortTest {
  public:
    PortTest(const TestKind& kind, const CNA_PORT_TEST_CFG& config, const cna_port_data& port)
        : kind_(kind), config_(config), port_(port), status_{kind.id, 0, 0, 0, CNA_TEST_RUNNING, 0} {}

    static CNA_STATUS start(std::shared_ptr<PortTest> test, CNA_HANDLE& handle);
    void stop();  // no event follows
    void wait_for_its_end() const;

    CNA_PORT_TEST_STATUS status() const {
        const ProcessLock lock;
        return status_;
    }

  private:
    std::optional<u32> run_cycle();  // the driver's result; nothing when the test could not run
    void count(u32 result);
    CNA_EVENT note(std::optional<u32> result);
    bool report(std::optional<u32> result);  // whether another cycle is due

    const TestKind& kind_;
    const CNA_PORT_TEST_CFG config_;
    const cna_port_data port_;

    // Under the process lock.
    CNA_HANDLE handle_ = 0;
    CNA_PORT_TEST_STATUS status_;
    std::optional<base::Thread> worker_;

    base::Renewed<std::mutex> pausing_;
    base::Renewed<std::condition_variable> woken_;
    std::atomic<bool> stopped_ = false;
};

CNA_STATUS PortTest::start(std::shared_ptr<PortTest> test, CNA_HANDLE& handle) {
    const ProcessLock lock;  // the first event waits until the host has the handle
    if (CNA_STATUS status = cnaCreateTestHandle(test->handle_, test)) {
        LOG_ERROR("frStartPortTest: unable to create test object");
        return status;
    }
    const CNA_STATUS status = base::guarded(CNA_STATUS_NO_MEMORY, CNA_STATUS_MUTEX, [&] {
        test->worker_.emplace([test] {
            auto cycle = [&] {
                return test->report(base::guarded(std::nullopt, [&] { return test->run_cycle(); }));
            };
            while (base::guarded(false, cycle)) continue;
        });
        return CNA_STATUS_OK;
    });
    if (status) {
        LOG_DEBUG("%s: createThread failed", test->kind_.names.start);
        cnaDeleteHandle(test->handle_);
    }
    handle = status ? 0 : test->handle_;
    return status;
}

void PortTest::stop() {
    std::scoped_lock lock(pausing_);
    stopped_ = true;
    woken_.notify_all();
}

// A worker finishes only when it has told its last event.
void PortTest::wait_for_its_end() const {
    if (!must_not_wait_for_handlers()) worker_->wait();
}

std::optional<u32> PortTest::run_cycle() {
    Port port{port_};
    u32 result = 0;
    CV_STATUS status = nic::CV_OK;
    const CNA_STATUS reached = with_interface(kind_.use, port, [&] {
        status = kind_.run(port.netCfgGuid, result);
        return CNA_STATUS_OK;
    });
    if (reached) {
        LOG_WARNING("%s: cna_open_handle() failed with error %d", kind_.names.worker, reached);
        return std::nullopt;
    }
    if (status && kind_.repeats())
        LOG_DEBUG("%s: error %d received calling %s", kind_.names.worker, status, kind_.operation);
    else if (status)
        LOG_WARNING("%s: %s() failed with error %d", kind_.names.worker, kind_.operation, status);
    else
        LOG_DEBUG("%s: succesfully called %s", kind_.names.worker, kind_.operation);
    if (kind_.repeats()) {
        std::unique_lock<std::mutex> lock(pausing_);
        base::host::wait_for(woken_, lock, kind_.pause, [&] { return stopped_.load(); });
    }
    return status ? std::nullopt : std::optional(result);
}

void PortTest::count(u32 result) {
    const auto& loop = config_.LoopBack;
    ++(result == nic::kTestPassed ? status_.Passed : status_.Failed);
    if (!kind_.repeats() || (!loop.LoopContinuously && status_.Passed + status_.Failed >= loop.LoopCount)) {
        LOG_DEBUG("%s: test complete passed=%u failed=%u", kind_.names.worker, status_.Passed,
                  status_.Failed);
        status_.Status = status_.Failed ? CNA_TEST_FAILED : CNA_TEST_PASSED;
    } else if (loop.StopOnError && status_.Failed) {
        LOG_DEBUG("%s: test stopped on error.  passed=%u failed=%u", kind_.names.worker, status_.Passed,
                  status_.Failed);
        status_.Status = CNA_TEST_ABORTED;
    }
    if (status_.Status != CNA_TEST_RUNNING) status_.ErrorCode = kind_.error_code(result);
}

CNA_EVENT PortTest::note(std::optional<u32> result) {
    const ProcessLock lock;
    if (!lock) LOG_DEBUG("%s: cvCloseLock() failed", kind_.names.worker);  // the library has been let go
    if (!result) LOG_WARNING("%s: Unable to execute test!", kind_.names.worker);
    if (lock && result)
        count(*result);
    else
        status_.Status = CNA_TEST_ABORTED;
    return {CNA_EVENT_PORT_TEST, handle_, {.testStatus = status_}};
}

bool PortTest::report(std::optional<u32> result) {
    bool goes_on = false;
    in_turn_of_handlers([&] {
        if (stopped_) return;
        CNA_EVENT event = note(result);
        goes_on = event.Payload.testStatus.Status == CNA_TEST_RUNNING;
        broadcast(event);
    });
    return goes_on && !stopped_;
}

CNA_STATUS cnaStartPortTest(CNA_HANDLE handle, CNA_PORT_TEST_CFG config, CNA_HANDLE* test) {
    return on_port(__func__, handle, kParseOnly, cleared(test), [&](Port& port) {
        if (port.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
        const auto kind = std::ranges::find(kTests, config.TestID, &TestKind::id);
        if (kind == std::end(kTests)) {
            if (config.TestID != CNA_TEST_PING)
                LOG_ERROR("frStartPortTest: testCfg.TestID not supported %u", config.TestID);
            return CNA_STATUS_NOT_SUPPORTED;
        }
        if (kind->id == CNA_TEST_INTERNAL_LOOPBACK && config.LoopBack.LoopCount == 0 &&
            !config.LoopBack.LoopContinuously) {
            LOG_DEBUG("frStartPortTest: testCfg.LoopBack.LoopCount must be > 0 if not loopContinuously");
            return CNA_STATUS_CONFLICT;
        }
        return PortTest::start(std::make_shared<PortTest>(*kind, config, port), *test);
    });
}

CNA_STATUS cnaGetPortTestStatus(CNA_HANDLE handle, CNA_PORT_TEST_STATUS* status) {
    return when_loaded(status, [&] {
        std::shared_ptr<PortTest> test;
        if (CNA_STATUS failure = cnaParseTestHandle(handle, test)) {
            LOG_ERROR("cnaGetPortTestStatus: cnaParseTestHandle() failed with error %u", failure);
            return CNA_STATUS_INVALID_HANDLE;
        }
        *status = test->status();
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaStopPortTest(CNA_HANDLE) { return refuse(CNA_STATUS_NOT_SUPPORTED); }

CNA_STATUS cnaDestroyPortTest(CNA_HANDLE handle) {
    return when_loaded(true, [&] {
        std::shared_ptr<PortTest> test;
        {
            const ProcessLock lock;  // of two threads one gets it
            CNA_STATUS status = cnaParseTestHandle(handle, test);
            if (status) LOG_ERROR("cnaDestroyPortTest: cnaParseTestHandle() failed with error %u", status);
            if (status || (status = cnaDeleteHandle(handle))) return status;
            test->stop();
        }
        test->wait_for_its_end();
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetPortTestCapabilities(CNA_HANDLE handle, CNA_PORT_TEST_CAPABILITIES* capabilities) {
    return on_port(__func__, handle, kParseOnly, cleared(capabilities), [&](Port& port) {
        if (port.accessMode != AccessMode::Fr) return CNA_STATUS_OK;
        for (const TestKind& kind : kTests) capabilities->SupportedTestIDMap |= kind.id;
        capabilities->FramesPerLoop = 16;
        capabilities->LoopCountSupported = capabilities->TestDataSupported = CNA_TRUE;
        return CNA_STATUS_OK;
    });
}
