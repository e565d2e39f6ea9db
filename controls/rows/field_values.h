// Dates, times and numbers as their field's picture shows them, in the infobase's language.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "manager/tav.h"
#include "uikit/base/language_binding.h"

namespace controls {

// It keeps what it learns of the fields: make a new one when they change.
class FieldValues {
 public:
  explicit FieldValues(tagTAV* infobase) : infobase_(infobase) {}

  // The text as it is when the field is of another type or the text no value, and without a language module.
  std::string Format(const tagTAVID& field, const std::string& text);

 private:
  struct Field {
    uint32_t type = 0, picture = 0, indexOptions = 0;
  };
  const Field& GetFieldInfo(const tagTAVID& field);

  tagTAV* infobase_;
  std::optional<uikit::NLSOBJECT> language_;  // null inside when it can't be had
  std::map<tagTAVID, Field> fields_;
};

}  // namespace controls
