// The chain filters and transforms that are attached to a tool, either by its key in the settings or by an
// option string for a single run.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "filters/kit/option_string.h"
#include "filters/kit/session.h"

namespace framework {

struct AttachedTool {
  std::string name;
  // The options of this entry. Those that it doesn't contain are read from the tool's own key.
  flt::OptionReader options;
  std::optional<uikit::Key> key;  // key of this entry; empty if it comes from the option string
  size_t blockIndex = 0;          // position of its block in the option string, if it comes from there
};

// Lists the attached tools of one type in their order. Transforms run in this order, but the last chain
// filter gets the codes first. `section` is FLTTYPE_CHAIN or FLTTYPE_TRANSFORM. The list in the key, which
// may be null, is used only if the option string has no such blocks.
std::vector<AttachedTool> ListAttachedTools(tagTOOLSESSION* tool, std::string_view section,
                                            const uikit::Key* key, std::string_view optionString);

}  // namespace framework
