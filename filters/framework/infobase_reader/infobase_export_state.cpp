#include "filters/framework/infobase_reader/infobase_export_state.h"

#include <utility>

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {
namespace {

// Values of the option "InfoInfo", which selects what information about the infobase is sent.
enum : int32_t { kNoInformation = 0, kAllInformation = 1, kInformationWithoutDate = 2 };

int32_t ReadWriterOption(const tagFLTOPTREAD* writer, const char* name, int32_t defaultValue = 0) {
  return flt::FltOptGetSectionInt(writer, FLTTYPE_FROM, name, defaultValue);
}

bool IsOpenedAsOwner(tagTAV* infobase) {
  uint32_t isOwner = 0;
  return Tav_IsOpenedAsOwner(infobase, &isOwner) == TAV_OK && isOwner;
}

}  // namespace

ReaderOptions::ReaderOptions(const tagFLTOPTREAD* writer, const tagFLTOPTREAD* own)
    : sendsDefinitions(!ReadWriterOption(writer, "RejectDef")),
      sendsTokens(ReadWriterOption(writer, "SendTXR")),
      namesNormalLevel(!ReadWriterOption(writer, "NormLevelNULL")),
      definesOnApply(ReadWriterOption(writer, "SendStyDefOnApply")),
      sendsRecordIds(!own || flt::FltOptGetInt(own, "RecID", 0)),
      sendsInformation(ReadWriterOption(writer, "InfoInfo", kAllInformation) != kNoInformation),
      sendsRevisionDate(ReadWriterOption(writer, "InfoInfo", kAllInformation) != kInformationWithoutDate),
      omitsHiddenText(ReadWriterOption(writer, "NoHiddenText")) {}

InfobaseExportState::InfobaseExportState(const FilterErrorLogger& host, tagTAV* infobase,
                                         const ReaderOptions& options, const flt::CodeSink& next)
    : host(host),
      infobase(infobase),
      options(options),
      next(next),
      isVersion31(Tav_GetInfobaseVersion(infobase) < query::kCurrentInfobaseVersion),
      allowsDefinitions(isVersion31 || IsOpenedAsOwner(infobase)),
      queries(host, infobase),
      otherQueries(host, nullptr) {}

bool InfobaseExportState::HasRead(int32_t result) {
  if (result != TAV_OK && !std::exchange(lacksDefinitions, true))
    host.LogFailure(TFERR_GENERAL, msg::kManagerFailure);
  return result == TAV_OK;
}

CharDefinition::CharDefinition(Read read, tagTAV* infobase, const tagTAVID& id) {
  if (read(infobase, &id, &format_) != TAV_OK) return;
  format_.size = sizeof format_;
  block_.charFormat = &format_;
}

StyleDefinition::StyleDefinition(Read read, tagTAV* infobase, const tagTAVID& id) {
  auto style = flt::NewRecord<tagTAVSTYLE>();
  if (read(infobase, &id, &style, &paraFormat_, &charFormat_) != TAV_OK) return;
  charFormat_.size = sizeof charFormat_;
  paraFormat_.size = sizeof paraFormat_;
  flt::FltCheckParaAttr(&paraFormat_, true);
  block_.charFormat = &charFormat_;
  block_.paraFormat = &paraFormat_;

  if (IsNone(style.next) || (style.nextMode != FLTNEXT_LEVEL && style.nextMode != FLTNEXT_PARA_STYLE)) return;
  next_.emplace(style.nextMode == FLTNEXT_LEVEL ? Tav_GetLevelNameA : Tav_GetParaStyleNameA, infobase,
                style.next);
  block_.nextName = next_->Text();
  if (block_.nextName) block_.nextKind = style.nextMode;
}

}  // namespace framework::infobase
