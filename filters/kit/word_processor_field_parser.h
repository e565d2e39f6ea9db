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

// The number argument for TF_GENERATE that inserts a page number, like the field PAGE in a word processor.
constexpr uint32_t kGeneratedPageNumber = 1;
// Headers such as "Page 2 of 7" are imported as "Page 2", because infobases have no total number of pages.
// The text between both numbers is removed if it isn't longer than this.
constexpr size_t kMaxTextBeforePageCount = 20;
// Returns the length of the text after a total number of pages that must be removed with it: a word for
// pages, as in "of 7 pages", and the closing parenthesis if the text before the number contains the opening
// one, as in "2 (7)".
size_t GetPageUnitLength(std::string_view textBeforePageCount, std::string_view textAfterPageCount);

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
  // Everything after the first argument and the blank that follows it, unchanged. For a button field, this is
  // the button's caption.
  std::string remainingText;
};

// Parses the instruction of a field. Quotation marks are removed. A backslash is removed if it comes before
// another backslash or a quotation mark. If a closing quotation mark is missing, the quoted string ends at
// the end of the instruction. The switches "\*", "\#" and "\@" always take an argument. In HYPERLINK,
// INCLUDEPICTURE, REF and SYMBOL, certain other switches take one, too.
FieldInstruction ParseFieldInstruction(std::string_view text);

// Reports whether the result of this field usually differs from page to page if the field is in a header,
// such as the name of the current chapter. An infobase has the same header on every page, so it can't contain
// this result. Returns false for the document title, which is the same on all pages.
bool RepeatsTextFromPage(const FieldInstruction& field);

// Puts the text in quotation marks, and escapes it so that ParseFieldInstruction reads it as a single
// argument.
std::string QuoteFieldArgument(std::string_view text);

}  // namespace flt
