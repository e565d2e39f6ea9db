#pragma once

namespace controls {

// Registers the window classes of the table of contents, the hit list and the reference strip, which shows
// the headings above a record.
void StartNavigation();

}  // namespace controls
