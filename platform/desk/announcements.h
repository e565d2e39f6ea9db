// Lets tests hear what `Access_Say` says.
#pragma once

#include <string>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

// Null ends it.
DESK_EXPORT void Access_RecordAnnouncements(std::vector<std::string>* announcements);

}  // namespace desk
