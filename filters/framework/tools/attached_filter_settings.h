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
  // The options with which the tool is attached. If an option isn't specified there, it has the value that is
  // registered for the tool itself.
  flt::OptionReader options;
  // The subkey for this tool in the main tool's settings; empty if the option string contains the tool.
  std::optional<uikit::Key> key;
  size_t blockIndex = 0;  // the position of the tool's block in the option string, if it is there
};

// Lists the attached tools of one type, FLTTYPE_CHAIN or FLTTYPE_TRANSFORM. Transforms run in the order of
// this list. Chain filters receive codes in the opposite order: the last one in the list gets them first. The
// tools are read from the option string. If it contains no tools of this type, they are read from the key of
// the main tool, which may be null.
std::vector<AttachedTool> ListAttachedTools(tagTOOLSESSION* tool, std::string_view section,
                                            const uikit::Key* key, std::string_view optionString);

}  // namespace framework
