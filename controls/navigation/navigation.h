// The part of the library that has the contents, the hit list and the reference strip.
#pragma once

namespace controls {

void StartNavigation();

}  // namespace controls
