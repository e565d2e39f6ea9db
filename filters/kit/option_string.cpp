#include "filters/kit/option_string.h"

#include <algorithm>
#include <utility>

#include "filters/kit/file_and_path_utilities.h"
#include "platform/code_page.h"

namespace flt {
namespace {

constexpr std::string_view kDoubled = ";}";

std::string Trimmed(std::string_view text) {
  std::string line = ToSingleLine(text);
  line.erase(line.find_last_not_of(' ') + 1);
  return line.erase(0, line.find_first_not_of(' '));
}

// Adds an entry such as "name=value". If the text begins with a section such as "[Styles]", this section is
// added first.
void AddEntry(std::string_view text, OptionBlock* block) {
  std::string rest = Trimmed(text);
  while (rest.starts_with('[')) {
    const size_t end = std::min(rest.find(']'), rest.size());
    block->sections.push_back({Trimmed(rest.substr(1, end - 1))});
    rest = Trimmed(rest.erase(0, end + 1));
  }
  if (rest.empty()) return;
  const size_t equals = rest.find('=');
  block->sections.back().entries.push_back(
      {Trimmed(rest.substr(0, equals)), equals == std::string::npos ? "" : Trimmed(rest.substr(equals + 1))});
}

// Adds the entries at the start of the text to the block. Removes these entries and the closing brace after
// them from the text.
void TakeEntries(std::string_view& text, OptionBlock* block) {
  std::string entry;
  while (!text.empty()) {
    const char c = text.front();
    text.remove_prefix(1);
    if (kDoubled.find(c) == std::string_view::npos) {
      entry += c;
    } else if (text.starts_with(c)) {
      entry += c;
      text.remove_prefix(1);
    } else if (c == '}') {
      break;
    } else {
      AddEntry(std::exchange(entry, {}), block);
    }
  }
  AddEntry(entry, block);
}

std::string TakeName(std::string_view& text) {
  size_t end = 0;
  while ((end = text.find_first_of(":}", end)) != std::string_view::npos && text.substr(end, 2) == "::")
    end += 2;
  const std::string_view name = text.substr(0, end);
  text.remove_prefix(name.size());
  if (text.starts_with(':')) text.remove_prefix(1);
  return Trimmed(name);
}

void AppendDoubled(std::string_view plain, std::string* text) {
  for (const char c : plain) text->append(kDoubled.find(c) == std::string_view::npos ? 1 : 2, c);
}

// Returns whether the value of this option is a path or a command line. Such values must keep the exact bytes
// that the file system uses.
bool HoldsPath(std::string_view option) {
  constexpr std::string_view kPaths[] = {"BinaryDir",    "Browser",
                                         "CmdLine",      "DefFile",
                                         "Error Log",    "Ext",
                                         "Format",       "KVD Argument File",
                                         "KVD Location", "KeepTempFilesDirectory",
                                         "ObjDirExt",    "OmniMark Location",
                                         "Output",       "OutputBadLinkExt",
                                         "SGML DTD",     "SGML Declaration",
                                         "Style Sheet",  "XOM"};
  return std::ranges::any_of(kPaths, [&](auto path) { return platform::EqualNoCase(path, option); });
}

}  // namespace

const OptionSection* OptionBlock::Find(std::string_view sectionName) const {
  const auto found = std::ranges::find_if(
      sections, [&](const auto& one) { return platform::EqualNoCase(one.name, sectionName); });
  return found == sections.end() ? nullptr : &*found;
}

std::vector<OptionBlock> ParseOptionString(std::string_view text) {
  std::vector<OptionBlock> blocks;
  for (size_t start; (start = text.find('{')) != std::string_view::npos;) {
    text.remove_prefix(start + 1);
    blocks.push_back({TakeName(text)});
    TakeEntries(text, &blocks.back());
  }
  return blocks;
}

std::string FormatOptionString(const std::vector<OptionBlock>& blocks) {
  std::string text;
  for (const OptionBlock& block : blocks) {
    text += "{" + block.name + ": ";
    for (const OptionSection& section : block.sections) {
      if (&section != &block.sections.front()) {
        AppendDoubled("[" + section.name + "] ", &text);
      }
      for (const OptionEntry& entry : section.entries) {
        AppendDoubled(entry.name + "=" + entry.text, &text);
        text += "; ";
      }
    }
    text += "} ";
  }
  return text;
}

OptionBlock* FindOptionBlock(std::vector<OptionBlock>& blocks, std::string_view name) {
  for (OptionBlock& block : blocks) {
    if (platform::EqualNoCase(std::string_view(block.name).substr(0, name.size()), name)) return &block;
  }
  return nullptr;
}

OptionBlock ParseSettingsText(std::string_view text) {
  OptionBlock block;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (!Trimmed(line).starts_with(';')) AddEntry(line, &block);
  }
  return block;
}

std::optional<OptionBlock> ParseINI(const std::string& nameOrText) {
  constexpr std::string_view kExtension = ".ini";
  if (nameOrText.size() > kExtension.size() && platform::ToLower(nameOrText).ends_with(kExtension)) {
    const std::optional<std::string> text = ReadFileStart(nameOrText);
    return text ? std::optional(ParseSettingsText(*text)) : std::nullopt;
  }
  OptionBlock block;
  std::string_view text = nameOrText;
  TakeEntries(text, &block);
  return block;
}

std::string ConvertNames(std::string_view optionString, std::string (*convert)(const std::string&)) {
  std::vector<OptionBlock> blocks = ParseOptionString(optionString);
  for (OptionBlock& block : blocks) {
    block.name = convert(block.name);
    for (OptionSection& section : block.sections) {
      section.name = convert(section.name);
      for (OptionEntry& entry : section.entries) {
        if (!section.name.empty() || !HoldsPath(entry.name)) entry.text = convert(entry.text);
        entry.name = convert(entry.name);
      }
    }
  }
  return FormatOptionString(blocks);
}

std::string StripPassPhrases(std::string_view optionString) {
  std::vector<OptionBlock> blocks = ParseOptionString(optionString);
  size_t removed = 0;
  for (OptionBlock& block : blocks) {
    for (OptionSection& section : block.sections) {
      removed += std::erase_if(section.entries, [](const auto& entry) {
        return platform::EqualNoCase(entry.name, kPassPhraseOption);
      });
    }
  }
  return removed ? FormatOptionString(blocks) : std::string(optionString);
}

}  // namespace flt
