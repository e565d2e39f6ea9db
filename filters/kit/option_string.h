// Reads and writes option strings. In projects and in the registration of tools, options are stored in this
// form:
//
//   {Options: TabSize=4; [Styles] Heading 1=Chapter; } {ChainFlt\FileSplitter: Level=Chapter; }
//
// In a name or value, the characters ";" and "}" are doubled. Blanks around names and values are ignored, and
// control characters are read as blanks.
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
  std::vector<OptionSection> sections{1};  // the first section contains the options before any "[section]"
  bool operator==(const OptionBlock&) const = default;

  const OptionSection* Find(std::string_view sectionName) const;
};

std::vector<OptionBlock> ParseOptionString(std::string_view text);
std::string FormatOptionString(const std::vector<OptionBlock>& blocks);
// Returns the first block whose name starts with `name`, or null if there is none.
OptionBlock* FindOptionBlock(std::vector<OptionBlock>& blocks, std::string_view name);

// Parses a settings file with lines such as "[section]", "key=value" and "; comment".
OptionBlock ParseSettingsText(std::string_view text);
// If the argument ends with ".INI", reads the settings file with this name. Otherwise, parses the argument as
// a list of entries, such as "TabSize=4; OLE=1". Returns nullopt if the file can't be read.
std::optional<OptionBlock> ParseINI(const std::string& nameOrText);

// Calls `convert` for each name and value in an option string, and replaces it with the result. Values that
// are paths or command lines remain unchanged.
std::string ConvertNames(std::string_view optionString, std::string (*convert)(const std::string&));

// Removes all options named "PassPhrase". If there are none, returns the string unchanged.
std::string StripPassPhrases(std::string_view optionString);

}  // namespace flt
