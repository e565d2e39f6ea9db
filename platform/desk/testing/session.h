// Functions that the source files of the test driver share.
#pragma once

namespace desk::test {

void ReleaseMouseButtons();

// These functions must be called at the start and at the end of each test.
void WatchDialogs();
void CheckAnswersWereUsed();

}  // namespace desk::test
