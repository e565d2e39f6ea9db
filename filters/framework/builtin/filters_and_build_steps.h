// The tools that are built into the framework, except for the infobase reader and writer.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "filters/kit/entry_point_macros.h"

namespace framework {

// A chain filter that renames styles or converts them to levels, fields, highlighters, groups and breaks.
class Remapper final : public flt::ChainFilter {
 public:
  explicit Remapper(const flt::FilterStartInfo& start);
  int32_t WriteCode(const flt::Code& code) override;

  static constexpr std::string_view kLevelSection = "Level Styles", kUsesLevelsOption = "Use Level Styles";
  // Returns the ordered list of styles that are converted to levels, each with the name of its level. The
  // highest level is first.
  static flt::OptionEntries ReadOrderedLevels(const tagFLTOPTREAD* options);
  static std::string GetLevelSection(size_t number);

  struct Kind;

 private:
  struct Mapping {
    const Kind* kind;
    std::string target, group;
    TFCODE recordBreak = TF_NONE;
  };

  void Add(const Kind& kind, const flt::OptionEntry& entry);
  int32_t RemapStyle(const flt::Code& code, const Mapping& mapping);

  std::unordered_map<std::string, Mapping> mappings_;  // the keys are style names in lowercase
  std::vector<std::string> unsentLevels_;
};

// A chain filter that begins a new output file whenever a record has a certain level.
class FileSplitter final : public flt::ChainFilter {
 public:
  explicit FileSplitter(const flt::FilterStartInfo& start);
  int32_t WriteCode(const flt::Code& code) override;

 private:
  std::string level_, pattern_;
  bool resendsDefinitions_;
  // True while this filter holds back the code that announces a heading. The record with the heading comes
  // next. If this record begins a new output file, the announcement must be written to the same file.
  bool holdsHeading_ = false;
};

int32_t RunCommandLine(const flt::TransformCall& call);

int32_t Create(const flt::StepCall& call);
int32_t Confirm(const flt::StepCall& call);
int32_t Optimize(const flt::StepCall& call);
int32_t ConvertFiles(const flt::StepCall& call);
int32_t ExtractInfobase(const flt::StepCall& call);
int32_t TransformFiles(const flt::StepCall& call);

// Reads all files in the list and closes the output, even if reading has failed. Returns 0 or the first
// error.
int32_t ParseAndClose(tagFLTSESSION* session, const tagFLTFILELIST* input);

// These values of the options "Language" and "Compression" stand for the default language and the current
// compression.
constexpr char kDefaultLanguage[] = "Default";
constexpr int32_t kKeepCompression = 83;

using Pages = std::vector<flt::OptionPage>;
Pages GetOptionPagesForInfobaseReader(const tagFLTOPTDATA& data);
Pages GetOptionPagesForRemapper(const tagFLTOPTDATA& data);
Pages GetOptionPagesForFileSplitter(const tagFLTOPTDATA& data);
Pages GetOptionPagesForCommandLine(const tagFLTOPTDATA& data);
Pages GetOptionPagesForCreateStep(const tagFLTOPTDATA& data);
Pages GetOptionPagesForConfirmStep(const tagFLTOPTDATA& data);
Pages GetOptionPagesForOptimizeStep(const tagFLTOPTDATA& data);

}  // namespace framework
