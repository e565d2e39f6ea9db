#include "dialog_definition_parser.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <map>
#include <string_view>

#include "platform/code_page.h"

namespace resources {
namespace {

using desk::FormNode;

// Lists of keywords, separated by blanks. There is also a blank at the beginning and the end of each list.
constexpr std::string_view kTopLevel = " dialog page menu keys picture popup ";
constexpr std::string_view kContainers = " row column grid form group panel buttons tabs ";
constexpr std::string_view kControls =
    " label text edit password path memo number length check radio button default ok cancel close help list"
    " choice combo columns tree slider progress busy picture hotkey custom line stretch space ";
constexpr std::string_view kMenuItems = " popup item separator ";
constexpr std::string_view kWithEntries = " list choice combo columns ";
constexpr std::string_view kFlags =
    " grow wide fixed disabled hidden readonly sorted multi checks tristate newgroup wrap bold right center"
    " indent sunken rename nofocus submits ";
constexpr std::string_view kNumbers = " width height limit min max step span style resource size ";
constexpr std::string_view kTexts = " tip name suffix class theme ";

bool IsIn(std::string_view list, const std::string& word) {
  return list.find(' ' + word + ' ') != std::string_view::npos;
}

// Splits the file into words, numbers, quoted texts and single characters. `Peek` shows the next token
// without reading it.
class Scanner {
 public:
  enum Kind { kEnd, kWord, kNumber, kText, kSign };

  explicit Scanner(const std::string& file, const Names& names = {}) : names_(names) {
    currentPosition = {file, 0};
    source_ = ReadWholeFile(file);
    currentPosition.line = 1;
    Take();
  }

  Kind kind() const { return kind_; }
  const std::string& Peek() const { return token_; }

  bool TakeSign(char sign) {
    if (kind_ != kSign || token_[0] != sign) return false;
    Take();
    return true;
  }

  std::string Expect(Kind kind, const std::string& what) {
    if (kind_ != kind) Fail(what + " expected" + (kind_ == kEnd ? "" : ", not '" + token_ + "'"));
    return Take();
  }

  std::string Take() {
    std::string taken = std::move(token_);
    token_.clear();
    SkipBlanks();
    if (at_ == source_.size()) {
      kind_ = kEnd;
    } else if (source_[at_] == '"') {
      kind_ = kText;
      const std::string line = source_.substr(at_, source_.find('\n', at_) - at_);
      size_t used = 1;
      token_ = ReadQuotedText(line, &used, '"');
      at_ += used;
    } else if (IsDigit(at_) || (source_[at_] == '-' && IsDigit(at_ + 1))) {
      kind_ = kNumber;
      const char* start = source_.c_str() + at_;
      char* end = nullptr;
      token_ = std::to_string(strtoll(start, &end, source_.compare(at_, 2, "0x") == 0 ? 16 : 10));
      at_ += end - start;
    } else if (IsLetter(at_)) {
      kind_ = kWord;
      while (IsLetter(at_) || IsDigit(at_)) token_ += source_[at_++];
      if (token_[0] == 'k' && isupper(static_cast<uint8_t>(token_[1]))) ReplaceName();
    } else {
      kind_ = kSign;
      token_ = source_[at_++];
    }
    return taken;
  }

 private:
  bool IsDigit(size_t at) const { return isdigit(static_cast<uint8_t>(source_[at])); }
  bool IsLetter(size_t at) const { return isalpha(static_cast<uint8_t>(source_[at])); }

  void ReplaceName() {
    const auto named = names_.find(token_);
    if (named == names_.end()) Fail("there is no text with the name " + token_);
    kind_ = kNumber;
    token_ = std::to_string(named->second);
  }

  void SkipBlanks() {
    while (at_ < source_.size()) {
      if (source_[at_] == '#') {
        at_ = std::min(source_.find('\n', at_), source_.size());
      } else if (isspace(static_cast<uint8_t>(source_[at_]))) {
        if (source_[at_++] == '\n') ++currentPosition.line;
      } else {
        return;
      }
    }
  }

  Names names_;
  std::string source_;
  size_t at_ = 0;
  Kind kind_ = kEnd;
  std::string token_;
};

// Returns the keywords that are allowed between the braces of this node, or an empty string if it can't have
// any contents.
std::string AllowedInside(const std::string& kind) {
  if (kind == "menu" || kind == "popup") return std::string(kMenuItems);
  if (kind == "keys") return " key ";
  if (kind == "tabs") return " tab ";
  if (kind == "grid") return " row ";
  if (kind == "dialog" || kind == "page" || kind == "tab" || IsIn(kContainers, kind))
    return std::string(kContainers) + std::string(kControls);
  return "";
}

void ParseOptions(Scanner* in, FormNode* node) {
  while (in->kind() == Scanner::kWord) {
    const std::string name = in->Peek();
    if (IsIn(kFlags, name)) {
      node->options[in->Take()] = "";
    } else if (IsIn(kNumbers, name) || IsIn(kTexts, name)) {
      in->Take();
      if (!in->TakeSign('=')) Fail("'=' expected after '" + name + "'");
      node->options[name] = IsIn(kNumbers, name) ? in->Expect(Scanner::kNumber, "a number")
                                                 : in->Expect(Scanner::kText, "a quoted string");
    } else {
      return;
    }
  }
}

FormNode ParseHead(Scanner* in, FormNode node) {
  if (in->kind() == Scanner::kNumber) {
    node.id = static_cast<int>(std::stoll(in->Take()));
  } else {
    in->TakeSign('-');
  }
  if (in->kind() == Scanner::kText) node.text = in->Take();
  ParseOptions(in, &node);
  return node;
}

FormNode NewNode(const std::string& kind) {
  FormNode node{kind};
  node.options[kLineOption] = std::to_string(currentPosition.line);
  return node;
}

// Reads an entry or a column heading of a list, such as `"Text" 12 right`. The number is the data of the
// entry or the width of the column.
FormNode ParseEntry(Scanner* in) {
  FormNode entry = NewNode("entry");
  entry.text = in->Expect(Scanner::kText, "a quoted string or '}'");
  if (in->kind() == Scanner::kNumber) entry.options["value"] = in->Take();
  ParseOptions(in, &entry);
  return entry;
}

// Popup menus that are defined outside of any menu, so that several menus can contain them. The keys are
// their captions.
using SharedPopups = std::map<std::string, FormNode>;

FormNode SharedPopup(const SharedPopups& popups, const FormNode& named) {
  const auto found = popups.find(named.text);
  if (found != popups.end()) return found->second;
  currentPosition.line = named.GetOptionNumber(kLineOption);
  Fail("popup \"" + platform::ToUtf8(named.text) + "\" must be defined before the menus");
}

FormNode ParseNode(Scanner* in, std::string_view allowed, const SharedPopups& popups) {
  if (in->kind() == Scanner::kEnd) Fail("'}' is missing");
  if (in->kind() != Scanner::kWord || !IsIn(allowed, in->Peek()))
    Fail("'" + in->Peek() + "' is not allowed here");
  FormNode node = NewNode(in->Peek());
  in->Take();
  node = ParseHead(in, std::move(node));
  if (!in->TakeSign('{')) return node.kind == "popup" ? SharedPopup(popups, node) : node;
  const bool hasEntries = IsIn(kWithEntries, node.kind);
  const std::string inside = AllowedInside(node.kind);
  while (!in->TakeSign('}'))
    node.children.push_back(hasEntries ? ParseEntry(in) : ParseNode(in, inside, popups));
  return node;
}

}  // namespace

std::vector<FormNode> ParseForms(const std::string& file, const Names& names) {
  Scanner in(file, names);
  std::vector<FormNode> forms;
  SharedPopups popups;
  while (in.kind() != Scanner::kEnd) {
    const FormNode form = ParseNode(&in, kTopLevel, popups);
    if (form.kind == "popup") {
      popups[form.text] = form;
    } else {
      forms.push_back(form);
    }
  }
  return forms;
}

Translations ParseTranslations(const std::string& file) {
  Scanner in(file);
  Translations words;
  const auto parsePair = [&](const std::string& scope) {
    const std::string english = RemoveMnemonic(in.Expect(Scanner::kText, "a quoted string"));
    const std::string other = in.TakeSign('=') ? in.Expect(Scanner::kText, "a quoted string") : english;
    const auto [entry, isNew] = words[scope].emplace(english, other);
    if (!isNew && entry->second != other) Fail("different translations of \"" + english + '"');
  };
  while (in.kind() != Scanner::kEnd) {
    if (in.kind() != Scanner::kWord) {
      parsePair("");
      continue;
    }
    const std::string kind = in.Take();
    if (!IsIn(kTopLevel, kind)) Fail("'" + kind + "' is not allowed here");
    const std::string scope =
        (kind == "page" ? "dialog" : kind) + ' ' + in.Expect(Scanner::kNumber, "a number");
    if (!in.TakeSign('{')) Fail("'{' expected");
    while (!in.TakeSign('}')) parsePair(scope);
  }
  return words;
}

std::string RemoveMnemonic(const std::string& text) {
  std::string plain;
  for (size_t at = 0; at < text.size(); ++at) {
    if (text[at] != '&') {
      plain += text[at];
    } else if (text[at + 1] == '&') {
      plain += "&&";
      ++at;
    }
  }
  return plain;
}

}  // namespace resources
