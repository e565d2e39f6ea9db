#include "filters/framework/writer/writer.h"

#include "filters/framework/infobase/strings.enu.h"

namespace framework::infobase {

Writer::Writer(const Host& host, tagTAV* infobase, const Options& options, TXRPROC proc, void* context)
    : host_(host),
      infobase_(infobase),
      emptyRecordCode_(options.emptyRecordCode),
      levels_(host, infobase,
              {.merges = options.mergesLevels, .ownsNormalLevel = !proc, .keepsLook = options.keepsLevels}),
      definitions_(host, infobase, levels_, [this] { return !output_ || heading_ != Heading::kNoLevel; }),
      objects_(host, infobase),
      links_(host, infobase, objects_) {
  if (!proc) {
    proc = RecordOutput::Write;
    context = &output_.emplace(host, trouble_, infobase);
  }
  auto sink = std::make_unique<RecordSink>(host, trouble_, proc, context);
  records_ = sink.get();
  contexts_.push_back(std::make_unique<Context>(host, Context::Kind::kRecords, std::move(sink)));
  Current().recordCode = options.recordCode;
}

int32_t Writer::Start() {
  return output_ ? output_->Start() : TAV_OK;
}

// The result of some work, with what went wrong below it. An error disables the writer.
template <class Work>
int32_t Writer::Guarded(Work work) noexcept {
  int32_t result = flt::Guarded(&host_.Tool(), work);
  if (const int32_t below = trouble_.Take(); result == 0 || (result > 0 && below < 0)) result = below;
  if (result < 0 && standingError_ == 0) {
    standingError_ = result;
    ++disabled_;
    if (firstError_ == 0) firstError_ = result;
  }
  return result;
}

int32_t Writer::WriteCode(TFCODE code, const void* data, uintptr_t number) noexcept {
  if (code == 0) return 0;
  if (code == TF_DISABLE) {
    ++disabled_;
  } else if (code == TF_ENABLE) {
    if (disabled_ > 0 && --disabled_ == 0) {
      standingError_ = 0;
      records_->Resume();
    }
  } else if (disabled_ == 0) {
    return Guarded([&] { return Dispatch(code, data, number); });
  }
  return standingError_;
}

int32_t Writer::Finish(const char* title) noexcept {
  if (standingError_ == 0 || standingError_ == TFERR_CANCELLED) {
    Guarded([&] {
      if (!IsEmpty(title)) definitions_.Write(TF_TITLE, title, FLTDEF_REPLACE);
      levels_.CreatePending();
      if (recordCount_ == 0) levels_.DefineKept();
      while (!IsInRecords()) Pop();
      if (Current().table.IsOpen()) Current().table.End(nullptr);
      EndRecord();
      records_->Flush();
      objects_.AimHypergraphics();
      objects_.LogUnshown();
      return 0;
    });
  }
  Guarded([&] {
    if (output_) output_->Close();
    return 0;
  });
  return firstError_;
}

// 0 when the code has what it needs and may stand here.
int32_t Writer::Check(TFCODE code, const void* data, uintptr_t number) {
  const flt::CodeInfo& info = flt::GetCodeInfo(code);
  if (const int32_t lack = flt::Code{code, data, number}.CheckWords()) {
    host_.Log(lack == TFERR_NEEDS_NUMBER ? msg::kCodeNeedsNumber : msg::kCodeNeedsData, info.name);
    return lack;
  }
  if (Current().Excludes(info.classes)) return TFERR_REFUSED;
  if ((info.classes & TFCLASS_IN_RECORD) && IsInRecords() && !records_->IsOpen()) {
    if (code != TF_CHAR_ATTR_FLAGS && code != TF_PARAFORMAT && code != TF_CHARFORMAT)
      host_.Log(msg::kNoRecordOpen, static_cast<uint32_t>(code));
    return TFERR_REFUSED;
  }
  return 0;
}

int32_t Writer::Dispatch(TFCODE code, const void* data, uintptr_t number) {
  if (code < flt::kFirstCode - 1 || code > TF_GET_RECORD_COUNT) return TFERR_NOT_HANDLED;
  if (const int32_t refusal = Check(code, data, number)) return refusal;

  std::optional<int32_t> result = WriteTextCode(code, data, number);
  if (!result) result = WriteFormatCode(code, data);
  if (!result) result = WriteRecordCode(code, data, number);
  if (!result) result = WriteLinkCode(code, data, number);
  if (!result) result = WriteTableCode(code, data, static_cast<uint32_t>(number));
  if (!result) result = WriteNestingCode(code, data, number);
  if (!result) result = WriteObjectCode(code, data, number);
  if (!result) result = definitions_.Write(code, data, number);
  return result ? *result : PassOn(code, data, number);
}

int32_t Writer::PassOn(TFCODE code, const void* data, uintptr_t number) {
  if (code == TF_GET_BUILD_TO_TAV) {
    *static_cast<tagTAV**>(const_cast<void*>(data)) = infobase_;
    return 0;
  }
  if (code == TF_GET_RECORD_COUNT) {
    if (data) *static_cast<uint32_t*>(const_cast<void*>(data)) = recordCount_;
    return 0;
  }
  if (code == TF_WAYPOST_DATA && Word(data) == FLTWAYPOST_INFOBASE && number != 0)
    levels_.SetSource(reinterpret_cast<tagTAV*>(number));
  if (code != TF_STATUS_UPDATE || data) return host_.Session().sink(code, data, number);
  tagFLTPOSINFO position;
  position.kind = FLTPOS_RECORD;
  position.record = recordCount_;
  position.percent = UINT32_MAX;  // that of the code
  return host_.Session().sink(code, &position, number);
}

std::optional<int32_t> Writer::WriteObjectCode(TFCODE code, const void* data, uintptr_t number) {
  const auto name = static_cast<const char*>(data);
  const auto named = static_cast<const FLTOBJECTNAME*>(data);
  switch (code) {
    case TF_OK_BRIXA_OBJECT:
    case TF_OK_OLE_OBJECT:
    case TF_OK_CLASS_OBJECT:
      return 0;
    case TF_DEFINE_BRIXA_OBJECT:
      return objects_.DefineByHandler(name, *Pointer<FLTOBJECTDEF>(number));
    case TF_DEFINE_OLE_OBJECT:
      return objects_.DefineOle(name, *Pointer<FLTOBJECTDEF>(number));
    case TF_DEFINE_CLASS_OBJECT:
      return objects_.DefineOfClass(OrEmpty(named->className), OrEmpty(named->name),
                                    *Pointer<FLTOBJECTDEF>(number));
    case TF_BRIXA_OBJECT:
      return PlaceObject(kHandlerObjectsClass, name, number);
    case TF_OLE_OBJECT:
      return PlaceObject(kOleClass, name, number);
    case TF_CLASS_OBJECT:
      return PlaceObject(OrEmpty(named->className), named->name, number);
    default:
      return std::nullopt;
  }
}

int32_t Writer::PlaceObject(const char* className, const char* name, uintptr_t placement) {
  static constexpr tagTAVXPICTURE kAsItIs{sizeof(tagTAVXPICTURE)};
  const std::optional<tagTAVID> id = objects_.FindPlaced(className, name);
  if (!id) return TFERR_NOT_DEFINED;
  Current().WriteCounted(TXR_PICTURE, Word(&*id), placement ? placement : Word(&kAsItIs));
  return 0;
}

}  // namespace framework::infobase
