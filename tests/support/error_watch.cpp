// In every test program: a test fails where an error is logged that it does not listen for.
#include <gtest/gtest.h>

#include "engine/core/log.h"

namespace {

class ErrorWatch : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { _before = engine::errors_logged(); }
    void OnTestEnd(const testing::TestInfo&) override { EXPECT_EQ(engine::errors_logged(), _before) << "see the log"; }
    size_t _before = 0;
};

const bool watched = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new ErrorWatch);
    return true;
}();

}  // namespace
