// Formats the dates, times and numbers in fields. The infobase defines the format of each field (its
// "picture"), and the language that is used.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "manager/tav.h"
#include "uikit/base/linguistic_module_loader.h"

namespace controls {

// Caches the definitions of the fields. Create a new instance after a definition has changed.
class FieldValueFormatter {
 public:
  explicit FieldValueFormatter(tagTAV* infobase) : infobase_(infobase) {}

  // Returns the value in the format of its field. The text is returned unchanged if the field doesn't contain
  // dates, times or numbers, if the text isn't a valid value, or if there is no language module.
  std::string FormatValue(const tagTAVID& field, const std::string& text);

 private:
  struct Field {
    uint32_t type = 0, picture = 0, indexOptions = 0;
  };
  const Field& GetFieldInfo(const tagTAVID& field);

  tagTAV* infobase_;
  std::optional<uikit::NLSOBJECT> language_;  // contains null if the language module can't be loaded
  std::map<tagTAVID, Field> fields_;
};

}  // namespace controls
