// The part of `ImportedDocumentWriter` that begins and ends records, with their levels, headings and groups.
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_writer/imported_document_writer.h"

namespace framework::infobase {

std::optional<int32_t> ImportedDocumentWriter::WriteRecordCode(TFCODE code, const void* data,
                                                               uintptr_t number) {
  const auto name = static_cast<const char*>(data);
  switch (code) {
    case TF_RECORD_NEW:
      return WriteRecordBreak(name, ToPointer<tagTAVID>(number));
    case TF_REMAP_RECORD_NEW:
      Current().recordCode = static_cast<uint32_t>(number);
      return 0;
    case TF_NEW_LINE:
      return WriteNewLine();
    case TF_APPLY_LEVEL:
      // Popups, headers and other separate texts can't have a level or a heading.
      if (!IsInRecords()) return TFERR_REFUSED;
      if (!Current().table.IsOpen()) return ApplyLevel(name);
      host_.Log(msg::kLevelInTable, name);
      return TFERR_REFUSED;
    case TF_CUSTOM_HEADING:
      if (!IsInRecords()) return TFERR_REFUSED;
      ProcessHeadingMark(number);
      return 0;
    case TF_GROUP:
      return AddRecordToGroup(name, ToPointer<tagTAVID>(number));
    default:
      return std::nullopt;
  }
}

int32_t ImportedDocumentWriter::WriteRecordBreak(const char* levelName, const tagTAVID* id) {
  TextWriterState& context = Current();
  const bool isPlain = !levelName && heading_ == Heading::kNoLevel && (records_->IsOpen() || !IsInRecords());
  if (isPlain && context.recordCode != 0 && context.recordCode != TF_RECORD_NEW) {
    if (context.recordCode == TF_PARA_PROXIMITY) EndParagraph();
    return DispatchCode(static_cast<TFCODE>(context.recordCode), nullptr, 0);
  }
  if (context.popupDepth > 0 || context.table.IsOpen()) {
    EndParagraph();
  } else if (!IsInRecords()) {
    context.WriteContentToken(TXR_NEW_LINE);
  } else if (!isPlain || emptyRecordCode_ == TF_RECORD_NEW || !records_->IsEmpty()) {
    return BeginRecord(levelName, id);
  } else if (emptyRecordCode_ != 0) {
    return DispatchCode(static_cast<TFCODE>(emptyRecordCode_), nullptr, 0);
  }
  return 0;
}

int32_t ImportedDocumentWriter::BeginRecord(const char* levelName, const tagTAVID* id) {
  pendingResult_.Note(levels_.CreatePendingLevels());
  // Groups that were sent before the first record belong to this record. EndRecord would write them too
  // early, so call it only if a record is open.
  if (records_->IsOpen()) EndRecord();
  if (levelName) {
    records_->Flush();  // If the next call ends the import, the text before the heading must be complete.
    levels_.CheckNotRejected(levelName);
  }
  records_->BeginRecord(id);
  ++recordCount_;
  replayedBytes_ = 0;
  TextWriterState& context = Current();
  context.pageBreaks = 0;
  context.paragraphHasText = context.paragraphHasNote = false;
  heading_ = Heading::kNoLevel;
  return ApplyLevel(levelName);
}

void ImportedDocumentWriter::EndRecord() {
  Current().EndSpans();
  if (!groups_.empty()) records_->WriteToken(TXR_GROUP, ToInteger(groups_.data()), groups_.size());
  groups_.clear();
  EndHeading();
}

int32_t ImportedDocumentWriter::WriteNewLine() {
  TextWriterState& context = Current();
  if (IsInRecords() && !context.table.IsOpen() && (heading_ != Heading::kNoLevel || !records_->IsOpen()))
    return BeginRecord(nullptr, nullptr);
  if (!IsInRecords() || records_->IsInLine()) context.WriteContentToken(TXR_NEW_LINE);
  return 0;
}

int32_t ImportedDocumentWriter::ApplyLevel(const char* name) {
  const bool isCustom = std::exchange(nextHeadingIsCustom_, false);
  if (!name) return 0;
  if (heading_ != Heading::kNoLevel) {
    host_.Log(msg::kLevelAlreadyApplied, name);
    return 0;
  }
  std::optional<tagTAVID> level = levels_.Find(name);
  if (!level) {
    // If the level was defined after this record began, it is still pending.
    pendingResult_.Note(levels_.CreatePendingLevels());
    levels_.CheckNotRejected(name);
    level = levels_.Find(name);
  }
  if (!level) {
    host_.Log(msg::kNoSuchLevel, name);
    return TFERR_NOT_DEFINED;
  }
  records_->WriteToken(TXR_LEVEL_ID, ToInteger(&*level));
  if (!isCustom) records_->WriteToken(TXR_CUSTOM_HEADING, 1);
  heading_ = isCustom ? Heading::kAnnounced : Heading::kAutomatic;
  return 0;
}

void ImportedDocumentWriter::ProcessHeadingMark(uintptr_t mark) {
  if (mark == FLTHEADING_ANNOUNCE) {
    nextHeadingIsCustom_ = true;
  } else if (mark == FLTHEADING_END) {
    EndHeading();
    nextHeadingIsCustom_ = false;
  } else if (mark == FLTHEADING_BEGIN && heading_ == Heading::kAnnounced) {
    records_->WriteToken(TXR_CUSTOM_HEADING, 1);
    heading_ = Heading::kCustom;
  } else if (mark == FLTHEADING_BEGIN) {
    host_.Log(heading_ == Heading::kNoLevel ? msg::kHeadingWithoutLevel : msg::kHeadingTooLate);
  }
}

void ImportedDocumentWriter::EndHeading() {
  if (heading_ == Heading::kAutomatic || heading_ == Heading::kCustom)
    records_->WriteToken(TXR_CUSTOM_HEADING, 0);
  if (heading_ != Heading::kNoLevel) heading_ = Heading::kEnded;
}

// Ends a heading that consists of the first paragraph. This function is also called at the end of a paragraph
// in a popup, but then the heading around the popup continues.
void ImportedDocumentWriter::EndAutomaticHeading() {
  if (heading_ == Heading::kAutomatic && IsInRecords()) EndHeading();
}

int32_t ImportedDocumentWriter::AddRecordToGroup(const char* groupName, const tagTAVID* requestedId) {
  tagTAVID id;
  const int32_t result = definitions_.DefineGroup(groupName, requestedId, &id);
  if (result == 0) groups_.push_back(id);
  return result;
}

}  // namespace framework::infobase
