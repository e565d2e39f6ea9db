// Allows tests to record what `Access_Announce` tells screen readers.
#pragma once

#include <string>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

// From now on, adds each announcement to this list. Null stops the recording.
DESK_EXPORT void Access_RecordAnnouncements(std::vector<std::string>* announcements);

}  // namespace desk
