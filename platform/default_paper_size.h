#pragma once

namespace platform {

// Returns whether the usual paper in the user's country is Letter, and not A4. Printing and exports use this
// as the default.
bool IsLetterUsual();

}  // namespace platform
