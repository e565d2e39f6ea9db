// A tool's options, wherever they come from: its key, the option string of a run, a settings file, or one
// over the other. Names are compared without case. The section "" is the top level.
#pragma once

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

// Tools read it through the functions below.
struct tagFLTOPTREAD {
  virtual ~tagFLTOPTREAD() = default;
  virtual std::optional<std::string> Read(std::string_view section, std::string_view name) const = 0;
  // Of the top level. An empty value counts as absent, one that is no number as 0.
  virtual std::optional<int32_t> ReadNumber(std::string_view name) const;
  virtual std::optional<flt::OptionEntries> ReadSection(std::string_view section) const = 0;

  flt::OptionEntries remainingEntries;  // of the section that was found last, backwards
};

// Results are 0 or TFERR_GENERAL; after a failure every call fails. A pass phrase never reaches the settings.
struct tagFLTOPTWRITE {
  virtual ~tagFLTOPTWRITE() = default;
  // Later entries go there. `deleteFirst` takes its entries and the sections below it ("Name\1") away.
  virtual int32_t BeginSection(std::string_view section, bool deleteFirst) = 0;
  virtual int32_t WriteEntry(std::string_view name, std::string_view text) = 0;
  int32_t WriteInt(std::string_view name, int64_t number) { return WriteEntry(name, std::to_string(number)); }
};

namespace flt {

constexpr std::string_view kPassPhraseOption = "PassPhrase";

// A null reader has no options.
int32_t FltOptGetInt(const tagFLTOPTREAD* reader, std::string_view name, int32_t defaultValue);
uint32_t FltOptGetUlNum(const tagFLTOPTREAD* reader, std::string_view name, uint32_t defaultValue);
std::string FltOptGetStr(const tagFLTOPTREAD* reader, std::string_view name,
                         std::string_view defaultValue = {});
std::string FltOptGetSectionStr(const tagFLTOPTREAD* reader, std::string_view section, std::string_view name,
                                std::string_view defaultValue = {});
int32_t FltOptGetSectionInt(const tagFLTOPTREAD* reader, std::string_view section, std::string_view name,
                            int32_t defaultValue);
// All entries of a section; none when it is missing.
OptionEntries FltOptGetEntries(const tagFLTOPTREAD* reader, std::string_view section);
// The same one by one.
bool FltOptFindSection(tagFLTOPTREAD* reader, std::string_view section);
std::optional<OptionEntry> FltOptGetNextEntry(tagFLTOPTREAD* reader);

// The decimal number at the start of a text, after blanks; 0 when there is none.
int64_t ParseLeadingNumber(std::string_view text);

// ---- Sources and writers

struct OptionBlock;
using OptionReader = std::unique_ptr<tagFLTOPTREAD>;

// Sections are subkeys.
OptionReader MakeKeyOptionReader(const uikit::Key& key);
OptionReader MakeBlockOptionReader(OptionBlock block);
// What `upper` has hides the same in `lower`. Either may be null.
OptionReader OverlayOptions(OptionReader base, OptionReader overrides);
// The string's block "Options" over the subkey "Options" of a tool's key. Null when there is neither.
OptionReader OpenOptions(const uikit::Key* tool, std::string_view optionString);

std::unique_ptr<tagFLTOPTWRITE> MakeKeyOptionWriter(const uikit::Key& key);
// The block must outlive the writer.
std::unique_ptr<tagFLTOPTWRITE> MakeBlockOptionWriter(OptionBlock* block);

}  // namespace flt
