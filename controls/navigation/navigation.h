#pragma once

namespace controls {

// Registers the window classes of the contents, the hit list and the reference strip (the headings above a
// record).
void StartNavigation();

}  // namespace controls
