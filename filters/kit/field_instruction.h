// The instruction of a word processor's field, such as
//
//   HYPERLINK "C:\\Garden\\roses.doc" \l Pruning \o "A tip"
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace flt {

// What TF_GENERATE names for a PAGE field.
constexpr uint32_t kGeneratedPageNumber = 1;

struct FieldInstruction {
  struct Switch {
    char letter = 0;       // small
    std::string argument;  // empty when it takes none, or none follows
  };

  // Empty when there are not so many.
  std::string GetArgument(size_t index = 0) const { return index < arguments.size() ? arguments[index] : ""; }
  // The argument of the first switch with this small letter; none without such a switch.
  std::optional<std::string> FindSwitch(char letter) const;

  std::string keyword;                 // in capitals
  std::vector<std::string> arguments;  // the words and quoted texts that belong to no switch
  std::vector<Switch> switches;
  std::string
      remainingText;  // what follows the first argument and one blank, as it stands: the text of a button
};

// Quotation marks go, and so does the backslash before a backslash or a quotation mark; a text that is not
// closed ends with the instruction. It knows which switches of HYPERLINK, INCLUDEPICTURE, REF and SYMBOL take
// an argument, and that "\*", "\#" and "\@" always do.
FieldInstruction ParseFieldInstruction(std::string_view text);

// As one argument, in quotation marks.
std::string QuoteFieldArgument(std::string_view text);

}  // namespace flt
