// Functions that the source files of the test driver share.
#pragma once

namespace desk::test {

void ReleaseMouseButtons();

// `WatchDialogs` must be called at the start of each test, and `CheckAnswersWereUsed` at the end.
void WatchDialogs();
void CheckAnswersWereUsed();

}  // namespace desk::test
