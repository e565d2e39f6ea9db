/*
 * Collects the tokens of one record in `record_` and, at a record break or at the end of the
 * output, sends them as codes. The new record, its level and its groups are announced before its
 * content. The public functions work through `RunAndKeepError`, which catches exceptions and keeps
 * the first error. While a record is being sent, the writer may split the output and so call
 * `EndOutput`, `BeginOutput` and `ResendDefinitions` from within `SendRecord`. `isSendingRecord_`
 * makes the first two leave the record alone.
 */
#include "filters/framework/infobase_reader/record_exporter.h"

#include <utility>

#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_reader/formatted_text_exporter.h"
#include "filters/framework/infobase_reader/style_and_metadata_exporter.h"
#include "platform/code_page.h"

namespace framework::infobase {
namespace {

constexpr char kFlatFileWriter[] = "BrixaFlatFile";

// Reports whether the session's writer creates documents that are only for reading, and can't be converted
// back to an infobase.
bool IsOutputForReadingOnly(const FilterErrorLogger& host) {
  const std::string& name = host.Session().toName;
  std::string base;
  flt::IsMainFilter(name, &base);
  const uikit::Key writers = host.Tool().tools.GetSubkey(FLTTYPE_TO);
  // An unnamed or unregistered writer counts as one whose output can be converted back, so such an
  // export is refused to restricted users.
  if (name.empty() || platform::EqualNoCase(base, kFlatFileWriter) || !writers.GetSubkey(name).Exists())
    return false;
  // The value of the full name takes precedence over that of the base name. For example,
  // "Copy::Print" with "0" is only for reading even if "Copy" has "1". Without its own value, it
  // would get the "1".
  std::optional<std::string> canCopy = writers.GetSubkey(name).Read("Convert");
  if (!canCopy) canCopy = writers.GetSubkey(base).Read("Convert");
  return flt::ParseLeadingNumber(canCopy.value_or("")) == 0;
}

}  // namespace

RecordExporter::RecordExporter(const FilterErrorLogger& host, tagTAV* infobase, const ReaderOptions& options,
                               const flt::CodeSink& next, Walk walk)
    : source_(host, infobase, options, next), objects_(source_), walk_(std::move(walk)) {
  position_.kind = FLTPOS_RECORD;
  // Points into the member, because the parameter has been moved from.
  if (!walk_.path.empty()) position_.file = walk_.path.c_str();
}

template <class Work>
int32_t RecordExporter::RunAndKeepError(Work work) {
  if (error_ != 0) return error_;
  const int32_t result = flt::CatchExceptions(&source_.host.Tool(), [&] {
    work();
    return 0;
  });
  // `work` can run other functions of this class through the writer. If one of them has already
  // stored an error, that error came first and is kept.
  if (error_ == 0) error_ = result;
  return error_;
}

int32_t RecordExporter::CheckPermission() {
  return RunAndKeepError([&] {
    const bool mayExport = Tav_GetSecurity(source_.infobase) & TAV_RIGHT_EXPORT;
    if (!mayExport || (!source_.allowsDefinitions && !IsOutputForReadingOnly(source_.host)))
      flt::Fail(TFERR_SECURITY);
  });
}

int32_t RecordExporter::BeginOutput() {
  if (isSendingRecord_) return 0;
  return RunAndKeepError([&] {
    // The flag is set before anything is sent, so a repeated call can't send the definitions
    // twice.
    if (std::exchange(hasSentDefinitions_, true)) return record_.Clear();
    StyleAndMetadataExporter(source_, objects_)
        .SendDefinitions({.allObjects = walk_.hasOneOutput && !source_.isVersion31},
                         [&] { ReportDefinitionProgress(); });
  });
}

int32_t RecordExporter::ResendDefinitions() {
  // The document has already begun, so the definitions must not look like the beginning of a new one.
  // Therefore, they are sent as if they came from an included file.
  tagFLTSESSION& session = source_.host.Session();
  tagFLTLINK* const from = std::exchange(session.from, nullptr);
  ++session.parseDepth;
  // Exceptions are caught inside this call, so the session is restored below even if sending
  // fails.
  const int32_t result = RunAndKeepError([&] {
    objects_.Reset();
    StyleAndMetadataExporter(source_, objects_).SendDefinitions({.information = false}, [&] {
      ReportDefinitionProgress();
    });
  });
  --session.parseDepth;
  session.from = from;
  return result;
}

int32_t RecordExporter::ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  return RunAndKeepError([&] {
    if (token == TXR_RECORD_BREAK)
      SendRecord();
    else
      record_.Add(token, firstArgument, secondArgument);
  });
}

int32_t RecordExporter::EndOutput() {
  if (isSendingRecord_) return error_;
  return RunAndKeepError([&] {
    // The last record has no break after it. Without tokens there is nothing left to send, whereas
    // an explicit break sends even an empty record.
    if (record_.HasTokens()) SendRecord();
    if (walk_.hasOneOutput && source_.options.sendsDefinitions && source_.allowsDefinitions &&
        source_.acceptsGroups)
      StyleAndMetadataExporter(source_, objects_).SendUnusedGroups(appliedGroups_);
  });
}

void RecordExporter::ReportDefinitionProgress() {
  if (isSendingRecord_) return;
  tagFLTPOSINFO position = position_;
  position.kind = FLTPOS_TEXT;
  position.text = source_.host.Text(msg::kProcessingDefinitions);
  position.percent = 0;
  ReportProgress(position);
}

void RecordExporter::ReportProgress(const tagFLTPOSINFO& position) {
  const int32_t result =
      flt::Check(source_.host.Session().sink(TF_STATUS_UPDATE, &position, position.percent));
  // A writer that doesn't handle progress reports is no reason to stop.
  if (result != 0 && result != TFERR_NOT_HANDLED) flt::Fail(TFERR_RECORD_STOPPED);
}

void RecordExporter::SendRecord() {
  if (std::exchange(isSendingRecord_, true)) return;
  ++position_.record;
  record_.FinishRecord();
  const RecordContent::Heading heading = record_.GetHeading();
  if (heading != RecordContent::Heading::kDefault)
    source_.SendCode(TF_CUSTOM_HEADING, nullptr, FLTHEADING_ANNOUNCE);

  std::optional<ItemName> level;
  if (!IsNone(record_.Level())) level.emplace(Tav_GetLevelNameA, source_.infobase, record_.Level());
  const char* const levelName = level ? level->Text() : nullptr;
  const bool hasId = source_.options.sendsRecordIds && !IsNone(record_.Id());
  source_.SendCode(TF_RECORD_NEW, levelName, hasId ? &record_.Id() : nullptr);
  if (levelName) source_.SendCode(TF_LEVEL_STYLE, levelName);
  if (walk_.records > 0) {
    // Multiplies in 64 bits, because 32 bits would overflow from record 42,949,673 on. Record 3 of
    // 8 gives 37.
    position_.percent = static_cast<uint32_t>(uint64_t{position_.record} * 100 / walk_.records);
    ReportProgress(position_);
  }

  SendGroups();
  if (heading == RecordContent::Heading::kFromStart)
    source_.SendCode(TF_CUSTOM_HEADING, nullptr, FLTHEADING_BEGIN);
  FormattedTextExporter(source_, objects_, record_).SendContent();
  // The record is cleared only now because the exporter above reads its nodes while it sends them.
  record_.Clear();
  isSendingRecord_ = false;
}

void RecordExporter::SendGroups() {
  if (!source_.allowsDefinitions) return;
  for (const tagTAVID& id : record_.Groups()) {
    // Checked for each group, because the writer's answer to the previous one may have changed it.
    if (!source_.acceptsGroups) return;
    appliedGroups_.insert(id);
    if (const ItemName name(Tav_GetGroupNameA, source_.infobase, id); name)
      source_.acceptsGroups = source_.SendCode(TF_GROUP, name.Text(), &id) != TFERR_NOT_HANDLED;
  }
}

}  // namespace framework::infobase
