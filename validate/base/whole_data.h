// The options and counters of a validation. The first step passes them to the second.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "filters/kit/session.h"
#include "validate/base/validation_report_tables.h"

namespace validate {

// Counters in addition to those that count codes.
enum TFSC : uint32_t {
  kTotalRecords = 1155,
  kEmptyRecords = 1156,
  kCharacters = 1158,
  // Each of these is the first of three counters: failures, errors and warnings.
  kSyntaxMessages = 1159,
  kInternalMessages = 1162,
  kExternalMessages = 1165,
};

enum LinkOption : uint32_t {
  kRequireQueryToGroups = 1,
  kTryQueryLinks = 2,
  kOutputBadLinkFile = 4,
  kTryExternalLinks = 8,
  kUnusedJumpDest = 16,
};

// The report level at which the report lists all names. The lower levels are the values of FLTLOGTYPE from
// FLTLOG_FAILURE to FLTLOG_WARNING. Each of them limits the report to messages of that type and more serious
// ones.
constexpr uint32_t kReportAll = 4;

struct WholeData {
  static constexpr uint32_t kVersion = 1028;
  static constexpr size_t kSize = 2128;

  // Returns nullopt if the data is damaged. The caller must check the version first.
  static std::optional<WholeData> FromBytes(common::Bytes bytes);
  // Strings that are too long for their field are cut off.
  std::vector<uint8_t> ToBytes() const;

  // `code` is a filter code or a TFSC. Any other number is ignored, and its count is always 0.
  void IncTfCodeCount(uint32_t code, uint32_t count = 1);
  uint32_t GetTfCodeCount(uint32_t code) const;
  void SetErrCount(TFSC part, FLTLOGTYPE type, uint32_t count);
  uint32_t GetErrCount(TFSC part, FLTLOGTYPE type) const { return GetTfCodeCount(part - 1 + type); }

  bool HasLinkOption(LinkOption option) const { return linkOptions & option; }
  bool IsDisabled(TFRC recordClass) const { return recordClass < disabled.size() && disabled[recordClass]; }

  std::array<uint32_t, 168> counters{};
  DisabledClasses disabled{};
  bool syntaxOnly = false, isInfobase = false, rules31 = false;
  uint32_t linkOptions = 0;
  bool checksInternal = false, checksExternal = false;
  bool doCounts = true, stopsOnErrors = false, reportsRecords = true;
  uint32_t reportLevel = kReportAll;
  uint32_t stepType = 0;
  std::string title, toFixExtension, toFixPath, infobasePath, library;
  Actions disableActions = GetActions(TfScriptDisable), mainActions = GetActions(TfScriptMain);
};

}  // namespace validate
