// The options of a tool. They can come from the tool's registered settings, an option string, a settings
// file, or a combination of these. Names are not case-sensitive. The section "" contains the options outside
// any section.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "uikit/base/key.h"

namespace flt {
using OptionEntry = uikit::KeyValue;
using OptionEntries = std::vector<OptionEntry>;
}  // namespace flt

// A source of options. Tools read options with the FltOptGet... functions below.
struct tagFLTOPTREAD {
  virtual ~tagFLTOPTREAD() = default;
  virtual std::optional<std::string> Read(std::string_view section, std::string_view name) const = 0;
  // Reads a number from the section "". Returns nullopt if the option is missing or empty, and 0 if its value
  // isn't a number.
  virtual std::optional<int32_t> ReadNumber(std::string_view name) const;
  virtual std::optional<flt::OptionEntries> ReadSection(std::string_view section) const = 0;

  // Entries of the section that FltOptFindSection selected, in reverse order. FltOptGetNextEntry removes each
  // entry that it returns.
  flt::OptionEntries remainingEntries;
};

// Writes options. All functions return 0 or TFERR_GENERAL. After an error, all further calls fail. Pass
// phrases are never written to the settings.
struct tagFLTOPTWRITE {
  virtual ~tagFLTOPTWRITE() = default;
  // Selects the section for the following entries. If `deleteFirst` is true, deletes the section's existing
  // entries and its subsections, such as "Name\1".
  virtual int32_t BeginSection(std::string_view section, bool deleteFirst) = 0;
  virtual int32_t WriteEntry(std::string_view name, std::string_view text) = 0;
  int32_t WriteInt(std::string_view name, int64_t number) { return WriteEntry(name, std::to_string(number)); }
};

namespace flt {

constexpr std::string_view kPassPhraseOption = "PassPhrase";

// Returns the decimal number at the start of `text`, or 0 if there is none. Blanks before the number are
// ignored.
inline int64_t ParseLeadingNumber(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t+"), text.size()));
  int64_t number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// The functions that read options are inline, so that third-party filters can also call them. If `reader` is
// null, they return the default value.
inline int32_t FltOptGetInt(const tagFLTOPTREAD* reader, std::string_view name, int32_t defaultValue) {
  return reader ? reader->ReadNumber(name).value_or(defaultValue) : defaultValue;
}
inline std::string FltOptGetSectionStr(const tagFLTOPTREAD* reader, std::string_view section,
                                       std::string_view name, std::string_view defaultValue = {}) {
  const auto text = reader ? reader->Read(section, name) : std::nullopt;
  return text ? *text : std::string(defaultValue);
}
inline std::string FltOptGetStr(const tagFLTOPTREAD* reader, std::string_view name,
                                std::string_view defaultValue = {}) {
  return FltOptGetSectionStr(reader, "", name, defaultValue);
}
inline int32_t FltOptGetSectionInt(const tagFLTOPTREAD* reader, std::string_view section,
                                   std::string_view name, int32_t defaultValue) {
  const auto text = reader ? reader->Read(section, name) : std::nullopt;
  return text ? static_cast<int32_t>(ParseLeadingNumber(*text)) : defaultValue;
}
inline uint32_t FltOptGetUlNum(const tagFLTOPTREAD* reader, std::string_view name, uint32_t defaultValue) {
  const auto text = reader ? reader->Read("", name) : std::nullopt;
  return text ? static_cast<uint32_t>(ParseLeadingNumber(*text)) : defaultValue;
}
// Returns all entries of a section, or an empty list if the section doesn't exist.
inline OptionEntries FltOptGetEntries(const tagFLTOPTREAD* reader, std::string_view section) {
  return reader ? reader->ReadSection(section).value_or(OptionEntries{}) : OptionEntries{};
}

// ---- No library exports the following functions, so only code in this source tree can call them.

// These functions return the entries of a section one by one. FltOptFindSection returns false if the section
// doesn't exist.
bool FltOptFindSection(tagFLTOPTREAD* reader, std::string_view section);
std::optional<OptionEntry> FltOptGetNextEntry(tagFLTOPTREAD* reader);

struct OptionBlock;
using OptionReader = std::unique_ptr<tagFLTOPTREAD>;

// Reads options from the settings. Each section is a subkey of `key`.
OptionReader MakeKeyOptionReader(const uikit::Key& key);
OptionReader MakeBlockOptionReader(OptionBlock block);
// Combines two sources of options. If both contain an option, the one in `overrides` is used. ReadSection
// doesn't combine entries from both sources: if `overrides` contains the section, only its entries are
// returned. Either source may be null.
OptionReader OverlayOptions(OptionReader base, OptionReader overrides);
// Combines the subkey "Options" of a tool's registered settings with the block "Options" of an option string,
// which takes precedence. Returns null if neither exists.
OptionReader OpenOptions(const uikit::Key* tool, std::string_view optionString);

std::unique_ptr<tagFLTOPTWRITE> MakeKeyOptionWriter(const uikit::Key& key);
// Returns a writer that adds options to `block`, which must outlive the writer.
std::unique_ptr<tagFLTOPTWRITE> MakeBlockOptionWriter(OptionBlock* block);

}  // namespace flt
