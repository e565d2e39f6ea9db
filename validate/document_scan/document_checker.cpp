#include "validate/document_scan/document_checker.h"

#include <filesystem>

#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "validate/document_scan/option_reader_and_report_header.h"

namespace validate {
namespace {

constexpr uint64_t kKilobyte = 1024;

uint64_t ReadLargestRecord(const tagFLTOPTREAD* options) {
  return std::max(flt::FltOptGetInt(options, "MaxRecordKB", 0), 0) * kKilobyte;
}

// Returns the full path of a source, because a later step may run in another folder. If no such file exists,
// returns the path unchanged.
std::string WholePath(const std::string& path) {
  std::error_code error;
  const std::filesystem::path whole = std::filesystem::absolute(platform::ToNativePath(path), error);
  return std::filesystem::exists(whole, error) ? whole.string() : path;
}

// Returns whether this code is accepted by the infobase writer, but contains no names to check. The validator
// must accept such codes, too. Otherwise, a reader might send different codes than when it builds the
// infobase.
bool IsText(TFCODE code) {
  return (code >= TF_END_PARA && code <= TF_HARD_SPACE) || code == TF_TEXT || code == TF_START_LINK_TEXT ||
         (code >= TF_END_LINK && code <= TF_ENABLE) || (code >= TF_BEGIN_TABLE && code <= TF_COLBRK) ||
         (code >= TF_END_CHAR_STYLE && code <= TF_END_PEN) || code == TF_TAV_PATHNAME;
}

}  // namespace

ToCheckLks::ToCheckLks(const flt::FilterStartInfo& start)
    : CToFilter(start),
      report_(*this),
      structure_(*this, tree_, ReadLargestRecord(Tool()->stepOptions)),
      recorder_(*this, tree_, structure_) {
  tree_.data = BeginReport(report_);
}

int32_t ToCheckLks::Open(const std::string& directory) {
  directory_.emplace(*this, directory).Create(tree_.data);
  report_.BeginMessages(tree_.data.reportLevel, TF_RECORD_NEW);
  return 0;
}

int32_t ToCheckLks::WriteCode(const flt::Code& code) {
  if (code.code == TF_DISABLE) ++disableCount_;
  if (code.code == TF_ENABLE && disableCount_ > 0) --disableCount_;
  if (disableCount_ > 0 || code.code == TF_NONE) return 0;
  if (structure_.ExcludesCode(code.code)) return TFERR_REFUSED;
  if (const int32_t lack = code.CheckArguments()) return lack;

  if (code.code == TF_TAV_PATHNAME && Session()->parseDepth == 0)  // not an included file
    tree_.documents.Add(std::string(code.SecondName()), tree_.data.GetTfCodeCount(kTotalRecords));
  if (code.code <= flt::kLastNamedCode) tree_.data.IncTfCodeCount(code.code);
  structure_.ProcessCode(code);
  return tree_.data.syntaxOnly ? CheckSyntaxOnly(code) : CheckCode(code);
}

int32_t ToCheckLks::CheckCode(const flt::Code& code) {
  // These two codes contain no names. TF_RESERVED_D1 begins a text that is captured to be inserted later. The
  // codes in this text are checked when they arrive.
  if (code.code == TF_TEXT || code.code == TF_RESERVED_D1) return 0;
  ProcessSource(code);
  if (const std::optional<int32_t> answer = recorder_.RecordCode(code)) return *answer;
  return IsText(code.code) ? 0 : ForwardCode(code);
}

int32_t ToCheckLks::CheckSyntaxOnly(const flt::Code& code) {
  const bool countsObjects = tree_.data.reportLevel >= FLTLOG_WARNING;
  switch (code.code) {
    case TFX_CUSTOM_LINK:
    case TFX_EXTENSION:
    case TF_INCLUDE_DEF:
    case TF_INCLUDE_TMF:
    case TF_INCLUDE_FILE:
    case TF_STATUS_UPDATE:
      return ForwardCode(code);
    case TF_OK_BRIXA_OBJECT:
    case TF_OK_OLE_OBJECT:
    case TF_OK_CLASS_OBJECT:
      return countsObjects ? TFERR_TAKEN_WITHOUT_DATA : TFERR_NOT_HANDLED;
    // Objects of version 3.1 are accepted only with the option "Rules31", which is ignored if only the syntax
    // is checked.
    case TF_OK_31_OBJECT:
    case TF_GET_BUILD_TO_TAV:
    case TF_GET_RECORD_COUNT:
      return TFERR_NOT_HANDLED;
    default:
      return 0;
  }
}

int32_t ToCheckLks::ForwardCode(const flt::Code& code) {
  const tagFLTPOSINFO own = structure_.GetPosition();
  const bool needsPosition = code.code == TF_STATUS_UPDATE && !code.data;
  const int32_t answer = TavFltWriteCode(code.code, needsPosition ? &own : code.data, code.number);
  isCancelled_ |= answer == TFERR_CANCELLED;
  return answer;
}

// Collects information about the source as a whole: its title, path and language.
void ToCheckLks::ProcessSource(const flt::Code& code) {
  WholeData& whole = tree_.data;
  if (code.code == TF_TITLE && (whole.title.empty() || code.number == FLTDEF_REPLACE)) {
    whole.title = flt::ToSingleLine(code.Name().substr(0, framework::infobase::kMaxNameLength));
  } else if (code.code == TF_TAV_PATHNAME) {
    const std::string path = WholePath(std::string(code.SecondName()));
    if (tree_.source.empty()) tree_.source = path;
    if (whole.isInfobase && platform::EqualNoCase(code.Name().substr(0, code.Name().find("::")), "Infobase"))
      whole.infobasePath = tree_.infobase = path;
  } else if (code.code == TF_WAYPOST_DATA && flt::CodeArgument(code.data).value == FLTWAYPOST_INFOBASE &&
             code.number) {
    if (whole.isInfobase) Tav_GetLocaleA(code.NumberAs<tagTAV>(), nullptr, &tree_.locale, nullptr);
  }
}

int32_t ToCheckLks::Close() {
  structure_.FinishCheck();
  if (const _FLTBUILDINFO* build = Tool()->buildInfo; build && !build->title.empty())
    ProcessSource({TF_TITLE, build->title.c_str(), FLTDEF_REPLACE});
  report_.StoreCounts(tree_.data, kSyntaxMessages);
  report_.EndMessages();
  if (directory_ && !isCancelled_) directory_->Save(tree_);
  return 0;
}

}  // namespace validate
