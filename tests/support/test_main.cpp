// Begins each suite as a new program on a new device begins, and each of its tests as the suite was set up: nothing
// that another one changed is left. What a test keeps and has no folder for goes into one that is gone afterwards; the
// one in which the program runs stays as it is. A test also fails where an error is logged that it does not listen for.
#include <gtest/gtest.h>

#include <optional>

#include "engine/core/log.h"
#include "engine/os/device.h"
#include "support/checkout.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {

struct Program {
    Device machine = device();
    CommandLine line = command_line();
    std::filesystem::path resources = files::resource_root(), kept = files::user_root();
};

class FreshStart : public testing::EmptyTestEventListener {
    void OnTestSuiteStart(const testing::TestSuite&) override {
        device() = {};
        command_line() = {};
        clocks::use_system_time();
        files::set_resource_root(checkout::folder());
        _folder.emplace();
        _suite.reset();
    }
    void OnTestStart(const testing::TestInfo&) override {
        if (!_suite) _suite.emplace();
        device() = _suite->machine;
        command_line() = _suite->line;
        clocks::use_system_time();
        files::set_resource_root(_suite->resources);
        files::set_user_root(_suite->kept);
        _errors = errors_logged();
    }
    void OnTestEnd(const testing::TestInfo&) override {
        EXPECT_EQ(errors_logged(), _errors) << "see the log";
        for (const auto& left : std::filesystem::directory_iterator(std::filesystem::current_path())) {
            ADD_FAILURE() << "leaves " << left.path().filename() << " in the folder where it runs";
            std::filesystem::remove_all(left.path());
        }
    }
    void OnTestSuiteEnd(const testing::TestSuite&) override { _folder.reset(); }

    std::optional<TemporaryFolder> _folder;
    std::optional<Program> _suite;  // as it was set up
    size_t _errors = 0;             // logged before this test
};

}  // namespace

int main(int count, char** texts) {
    testing::InitGoogleTest(&count, texts);
    testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
    const TemporaryFolder empty;
    std::filesystem::current_path(empty.path);
    const int failed = RUN_ALL_TESTS();
    std::filesystem::current_path(empty.path.parent_path());
    return failed;
}
