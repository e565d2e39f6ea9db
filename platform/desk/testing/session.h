// What the parts of the driver need of one another.
#pragma once

namespace desk::test {

void ReleaseButtons();

// At the start and the end of a test.
void WatchDialogs();
void CheckAnswersWereUsed();

}  // namespace desk::test
