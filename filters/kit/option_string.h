// The text form of options, in which projects and registrations keep them:
//
//   {Options: TabSize=4; [Styles] Heading 1=Chapter; } {ChainFlt\FileSplitter: Level=Chapter; }
//
// A ";" or "}" inside a key or value is doubled. Blanks around keys and values do not count, and control
// characters read as blanks.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "filters/kit/options.h"

namespace flt {

constexpr std::string_view kOptionsBlock = "Options";

struct OptionSection {
  std::string name;
  OptionEntries entries;
  bool operator==(const OptionSection&) const = default;
};

struct OptionBlock {
  std::string name;
  std::vector<OptionSection> sections{1};  // the first is the top level
  bool operator==(const OptionBlock&) const = default;

  const OptionSection* Find(std::string_view section) const;
};

std::vector<OptionBlock> ParseOptionString(std::string_view text);
std::string FormatOptionString(const std::vector<OptionBlock>& blocks);
// The first block whose name begins so.
OptionBlock* FindOptionBlock(std::vector<OptionBlock>& blocks, std::string_view name);

// The lines of a settings file: "[section]", "key=value", "; comment".
OptionBlock ParseSettingsText(std::string_view text);
// A name that ends in ".INI" is such a file, any other text the inside of a block. None when the file can't
// be read.
std::optional<OptionBlock> ParseINI(const std::string& nameOrText);

// Every name and text of the string through `convert`, but not the paths and command lines among its options.
std::string ConvertNames(std::string_view optionString, std::string (*convert)(const std::string&));

// Without any option "PassPhrase". A string that has none stays as it is.
std::string StripPassPhrases(std::string_view optionString);

}  // namespace flt
