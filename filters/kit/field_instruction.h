// Parses the instructions of fields in word processor documents, such as:
//
//   HYPERLINK "C:\\Garden\\roses.doc" \l Pruning \o "A tip"
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace flt {

// The number argument of TF_GENERATE that inserts a page number, as a PAGE field does.
constexpr uint32_t kGeneratedPageNumber = 1;

struct FieldInstruction {
  struct Switch {
    char letter = 0;       // lowercase
    std::string argument;  // empty if the switch takes no argument or none follows
  };

  // Returns an empty string if there are not enough arguments.
  std::string GetArgument(size_t index = 0) const { return index < arguments.size() ? arguments[index] : ""; }
  // Returns the argument of the first switch with this lowercase letter, or nullopt if there is no such
  // switch.
  std::optional<std::string> FindSwitch(char letter) const;

  std::string keyword;                 // uppercase
  std::vector<std::string> arguments;  // the words and quoted strings that don't belong to a switch
  std::vector<Switch> switches;
  // The unchanged text after the first argument and one blank; for a button field, the caption of the button.
  std::string remainingText;
};

// Removes quotation marks, and removes a backslash before another backslash or a quotation mark. If a
// quotation mark is never closed, the quoted string ends with the instruction. The switches "\*", "\#" and
// "\@" always take an argument. Other switches are read with an argument only in HYPERLINK, INCLUDEPICTURE,
// REF and SYMBOL, and only those that are known to take one.
FieldInstruction ParseFieldInstruction(std::string_view text);

// Puts the text in quotation marks, and escapes it so that ParseFieldInstruction reads it as a single
// argument.
std::string QuoteFieldArgument(std::string_view text);

}  // namespace flt
