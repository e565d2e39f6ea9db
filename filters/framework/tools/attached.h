// The chain filters and transforms that are attached to a tool: in its key, or in the option string of a run.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "filters/kit/option_string.h"
#include "filters/kit/session.h"

namespace framework {

struct AttachedTool {
  std::string name;
  flt::OptionReader options;      // the entry's own over those registered for the tool
  std::optional<uikit::Key> key;  // of the entry; none when it stands in the option string
  size_t blockIndex = 0;          // else its place there
};

// `section` is FLTTYPE_CHAIN or FLTTYPE_TRANSFORM. The key's list counts when the string has no such block;
// the key may be null.
std::vector<AttachedTool> ListAttachedTools(tagTOOLSESSION* tool, std::string_view section,
                                            const uikit::Key* key, std::string_view optionString);

}  // namespace framework
