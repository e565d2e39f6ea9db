/*
 * Checks each code that a filter sends and passes it along a chain of handlers until one of them
 * accepts it. Text goes to the innermost open context; the first context holds the records, and
 * popups or other separate texts are stacked on top of it. Codes that no handler accepts go on to
 * the session's sink. An error makes the writer skip codes until enough TF_ENABLE codes have
 * arrived, while the first error is kept for the end of the run. The calls must come in the order
 * `Start`, the codes, `FinishOutput`.
 */
#include "filters/framework/infobase_writer/imported_document_writer.h"

#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {

// The lambda reads `heading_`, which is declared after `definitions_` and so isn't initialized yet
// at this point. `definitions_` may therefore call it only once construction is complete.
ImportedDocumentWriter::ImportedDocumentWriter(const FilterErrorLogger& host, tagTAV* infobase,
                                               const Options& options, TXRPROC proc, void* context)
    : host_(host),
      infobase_(infobase),
      emptyRecordCode_(options.emptyRecordCode),
      levels_(host, infobase, options.target, options.mergesLevels),
      objects_(host, infobase),
      definitions_(host, infobase, levels_, objects_,
                   [this] { return !output_ || heading_ != Heading::kNoLevel; }),
      links_(host, infobase, objects_),
      replacesPageLayout_(options.target == flt::ImportTarget::kEmpty) {
  if (!proc) {
    proc = RecordInserter::Write;
    context = &output_.emplace(host, pendingResult_, infobase);
  }
  // `records_` is a plain pointer to a sink that the first context owns. It stays valid only as
  // long as that context is never popped.
  auto sink = std::make_unique<RecordSink>(host, pendingResult_, proc, context);
  records_ = sink.get();
  contexts_.push_back(
      std::make_unique<TextWriterState>(host, TextWriterState::Kind::kRecords, std::move(sink)));
  Current().recordCode = options.recordCode;
}

int32_t ImportedDocumentWriter::Start() {
  return output_ ? output_->Start() : TAV_OK;
}

// Calls `work` and returns its result. If a more serious result has been stored in `pendingResult_` in the
// meantime, returns that one. An error disables the writer.
template <class Work>
int32_t ImportedDocumentWriter::CatchExceptions(Work work) noexcept {
  // The pending result is taken even if `work` failed, but it only replaces a result that is less
  // serious. For example, 0 and -5 give -5, 2 and -5 give -5, 2 and 1 give 2, and -3 and -5 give
  // -3.
  int32_t result = flt::CatchExceptions(&host_.Tool(), work);
  if (const int32_t pending = pendingResult_.TakeResult(); result == 0 || (result > 0 && pending < 0))
    result = pending;
  // An error counts like one TF_DISABLE. Further errors don't raise the count while one is
  // current, so a single TF_ENABLE is enough to undo it. `firstError_` survives TF_ENABLE because
  // `FinishOutput` returns it.
  if (result < 0 && currentError_ == 0) {
    currentError_ = result;
    ++disableCount_;
    if (firstError_ == 0) firstError_ = result;
  }
  return result;
}

// Disabling is nested. If an error sets the count to 1 and the filter then sends TF_DISABLE, the
// first TF_ENABLE lowers it from 2 to 1 and the error is still returned; the second one clears it.
// If only the filter has disabled the writer, skipped codes return 0.
int32_t ImportedDocumentWriter::WriteCode(TFCODE code, const void* data, uintptr_t number) noexcept {
  if (code == 0) return 0;
  if (code == TF_DISABLE) {
    ++disableCount_;
  } else if (code == TF_ENABLE) {
    // A surplus TF_ENABLE is ignored, since the unsigned count would otherwise wrap around.
    if (disableCount_ > 0 && --disableCount_ == 0) {
      currentError_ = 0;
      records_->ResumeAfterStop();
    }
  } else if (disableCount_ == 0) {
    return CatchExceptions([&] { return DispatchCode(code, data, number); });
  }
  return currentError_;
}

bool ImportedDocumentWriter::AcceptsLevel(const char* name) noexcept {
  bool isRejected = false;
  CatchExceptions([&] {
    // Must come first, because a level is only known to be rejected after an attempt to create it.
    levels_.CreatePendingLevels();
    isRejected = levels_.IsRejected(name);
    return 0;
  });
  return !isRejected;
}

// A conflict is also recorded as an error, so it disables the writer like a failed code.
int32_t ImportedDocumentWriter::CheckLevel(const char* name) noexcept {
  return CatchExceptions([&] {
    levels_.CheckCanProvide(name);
    return 0;
  });
}

int32_t ImportedDocumentWriter::FinishOutput(const char* title) noexcept {
  // A cancelled import is still finished properly. After any other current error, this part is
  // skipped and the output is only closed.
  if (currentError_ == 0 || currentError_ == TFERR_CANCELLED) {
    CatchExceptions([&] {
      if (!IsEmpty(title)) definitions_.Write(TF_TITLE, title, FLTDEF_REPLACE);
      levels_.CreatePendingLevels();
      // Without records, the source contains only definitions, so a missing level matters and the
      // collected formats may be applied.
      if (recordCount_ == 0) {
        levels_.CheckNoneRejected();
        levels_.ApplyDeferredDefinitions();
      }
      while (!IsInRecords()) Pop();
      // All separate texts have been popped by now, so this is the table of the current record.
      if (Current().table.IsOpen()) Current().table.EndTable(nullptr);
      EndRecord();
      records_->Flush();
      objects_.ResolveHypergraphicLinks();
      objects_.LogUnsupportedPictures();
      return 0;
    });
  }
  // Runs separately so that the output is closed even if the steps above fail.
  CatchExceptions([&] {
    if (output_) output_->Close();
    return 0;
  });
  return firstError_;
}

// Checks a code before it is written. Returns 0 if it has all required arguments and is allowed at this
// position.
int32_t ImportedDocumentWriter::Check(TFCODE code, const void* data, uintptr_t number) {
  const flt::CodeInfo& info = flt::GetCodeInfo(code);
  if (const int32_t missing = flt::Code{code, data, number}.CheckArguments()) {
    host_.Log(missing == TFERR_NEEDS_NUMBER ? msg::kCodeNeedsNumber : msg::kCodeNeedsData, info.name);
    return missing;
  }
  if (Current().ExcludesCodeClass(info.classes)) return TFERR_REFUSED;
  // Applies only to the records themselves: a popup can take such codes without an open record.
  // The three format codes below are refused without a log entry.
  if ((info.classes & TFCLASS_IN_RECORD) && IsInRecords() && !records_->IsOpen()) {
    if (code != TF_CHAR_ATTR_FLAGS && code != TF_PARAFORMAT && code != TF_CHARFORMAT)
      host_.Log(msg::kNoRecordOpen, static_cast<uint32_t>(code));
    return TFERR_REFUSED;
  }
  return 0;
}

int32_t ImportedDocumentWriter::DispatchCode(TFCODE code, const void* data, uintptr_t number) {
  if (code < flt::kFirstCode - 1 || code > TF_GET_RECORD_COUNT) return TFERR_NOT_HANDLED;
  if (const int32_t rejection = Check(code, data, number)) return rejection;

  // An empty optional means that the handler doesn't know the code. Any value, even 0 or an error,
  // ends the search, so an earlier handler takes precedence over a later one.
  std::optional<int32_t> result = WriteTextCode(code, data, number);
  if (!result) result = WriteFormatCode(code, data);
  if (!result) result = WriteRecordCode(code, data, number);
  if (!result) result = WriteLinkCode(code, data, number);
  if (!result) result = WriteTableCode(code, data, static_cast<uint32_t>(number));
  if (!result) result = WriteNestingCode(code, data, number);
  if (!result) result = WriteObjectCode(code, data, number);
  if (!result) result = WriteDefinition(code, data, number);
  return result ? *result : ForwardCode(code, data, number);
}

// Writes a definition. Ends the import if another user is adding an item with the same name. Otherwise, the
// text would lack some of its styles and fields, so it would look wrong, and text that is marked as deleted
// could become visible. However, the import continues if it has already written something.
std::optional<int32_t> ImportedDocumentWriter::WriteDefinition(TFCODE code, const void* data,
                                                               uintptr_t number) {
  const std::optional<int32_t> result = definitions_.Write(code, data, number);
  const bool definesItem = code >= TF_DEFINE_LEVEL_STYLE && code <= TF_DEFINE_GROUP;
  // A first record that has begun but is still empty counts as nothing written, hence `<= 1`
  // together with `IsEmpty`.
  if (result == TAV_IN_USE && definesItem && recordCount_ <= 1 && records_->IsEmpty())
    host_.Fail(msg::kDefinitionsInUse, std::string(Tav_GetErrorA()));
  return result;
}

int32_t ImportedDocumentWriter::ForwardCode(TFCODE code, const void* data, uintptr_t number) {
  if (code == TF_GET_BUILD_TO_TAV) {
    *static_cast<tagTAV**>(const_cast<void*>(data)) = infobase_;
    return 0;
  }
  if (code == TF_GET_RECORD_COUNT) {
    if (data) *static_cast<uint32_t*>(const_cast<void*>(data)) = recordCount_;
    return 0;
  }
  // Doesn't return, so the session's sink receives this code too.
  if (code == TF_WAYPOST_DATA && ToInteger(data) == FLTWAYPOST_INFOBASE && number != 0) {
    levels_.SetSourceInfobase(reinterpret_cast<tagTAV*>(number));
    // The infobases of a project are often published together in another folder, so their links don't change.
    if (!output_) links_.SetSourceInfobase(reinterpret_cast<tagTAV*>(number));
    isFromInfobase_ = true;
  }
  if (code != TF_STATUS_UPDATE || data) return host_.Session().sink(code, data, number);
  // The position is a local variable, so the sink can use the pointer only during the call.
  tagFLTPOSINFO position;
  position.kind = FLTPOS_RECORD;
  position.record = recordCount_;
  position.percent = UINT32_MAX;  // use the percentage that the code specifies
  return host_.Session().sink(code, &position, number);
}

std::optional<int32_t> ImportedDocumentWriter::WriteObjectCode(TFCODE code, const void* data,
                                                               uintptr_t number) {
  // `data` is either a plain name or a structure with a class and a name. Each case must use only
  // the pointer that fits its code.
  const auto name = static_cast<const char*>(data);
  const auto named = static_cast<const FLTOBJECTNAME*>(data);
  switch (code) {
    // Nothing is written, but returning 0 marks these codes as handled, so they don't reach
    // `ForwardCode`.
    case TF_OK_BRIXA_OBJECT:
    case TF_OK_OLE_OBJECT:
    case TF_OK_CLASS_OBJECT:
      return 0;
    case TF_DEFINE_BRIXA_OBJECT:
      return objects_.DefineHandlerObject(name, *ToPointer<FLTOBJECTDEF>(number));
    case TF_DEFINE_OLE_OBJECT:
      return objects_.DefineOleObject(name, *ToPointer<FLTOBJECTDEF>(number));
    case TF_DEFINE_CLASS_OBJECT:
      return objects_.DefineClassObject(NullToEmpty(named->className), NullToEmpty(named->name),
                                        *ToPointer<FLTOBJECTDEF>(number));
    case TF_BRIXA_OBJECT:
      return PlaceObject(kHandlerObjectsClass, name, number);
    case TF_OLE_OBJECT:
      return PlaceObject(kOleClass, name, number);
    case TF_CLASS_OBJECT:
      return PlaceObject(NullToEmpty(named->className), named->name, number);
    default:
      return std::nullopt;
  }
}

// `placement` is a pointer passed as an integer, and 0 selects the default placement. If the
// object isn't found, no token is written.
int32_t ImportedDocumentWriter::PlaceObject(const char* className, const char* name, uintptr_t placement) {
  static constexpr tagTAVXPICTURE kDefaultPlacement{sizeof(tagTAVXPICTURE)};
  const std::optional<tagTAVID> id = objects_.FindPlacedObject(className, name);
  if (!id) return TFERR_NOT_DEFINED;
  Current().WriteContentToken(TXR_PICTURE, ToInteger(&*id),
                              placement ? placement : ToInteger(&kDefaultPlacement));
  return 0;
}

}  // namespace framework::infobase
