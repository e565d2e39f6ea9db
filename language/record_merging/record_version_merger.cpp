#include "language/record_merging/record_version_merger.h"

#include <exception>
#include <optional>
#include <vector>

#include "common/exception.h"
#include "common/record_text_parsing_and_serialization.h"

namespace language {

using common::CException;

namespace {

struct Version {
  const char* field;
  uint32_t option;
  uint32_t number;
  bool isHidden;  // the text is also struck out
};
constexpr Version kVersions[] = {
    {SRVREC_SHADOW_FIELD, SRVREC_WITH_SHADOW, SRVREC_SHADOW, false},
    {SRVREC_ORIGINAL_MASTER_FIELD, SRVREC_WITH_ORIGINAL_MASTER, SRVREC_ORIGINAL_MASTER, true},
    {SRVREC_NEW_MASTER_FIELD, SRVREC_WITH_NEW_MASTER, SRVREC_NEW_MASTER, false},
};
// Indexes of `kVersions`, in the order in which the fields for these versions are created.
constexpr size_t kCreationOrder[] = {2, 1, 0};

tagTAVCHARA GetFormat(const Version& version) {
  tagTAVCHARA format{};
  format.size = sizeof format;
  format.mask = TAVCHAR_TEXTCOLOR;
  if (version.isHidden) format.mask |= TAVCHAR_HIDDEN | TAVCHAR_STRIKEOUT;
  format.hidden = format.strikeout = version.isHidden;
  format.textColor = 0xFF;  // red
  format.backColor = 0x1000000;
  return format;
}

// Throws an exception if a function in the table has failed. The table then contains the message.
void Check(RECONCILECALLBACK& table, int32_t result) {
  if (result != 0) throw CException(result, table.errorText);
}

// The record text of one version. Everything that is still open at its end, such as a field, is closed there,
// so that it doesn't affect the next version.
class VersionText : private tagTAVWRITE {
 public:
  VersionText(RECONCILECALLBACK& table, uint32_t number) : tagTAVWRITE{Append} {
    const int32_t result = table.Reconcile_ReadRecord(&table, number, ReceiveToken, this);
    if (failure_) std::rethrow_exception(failure_);
    Check(table, result);
    EndFormats();
    writer_.Finish();
  }
  common::Bytes Get() const { return text_; }
  bool HasHeading() const { return hasHeading_; }

 private:
  static int Append(tagTAVWRITE* self, const void* bytes, uint32_t count) {
    auto& text = static_cast<VersionText*>(self)->text_;
    const auto* begin = static_cast<const uint8_t*>(bytes);
    text.insert(text.end(), begin, begin + count);
    return 1;
  }
  void EndFormats() {
    const tagTAVCHARA plain{.size = sizeof plain};
    writer_.WriteTxr(TXR_CHARFORMAT, reinterpret_cast<uintptr_t>(&plain), 0);
    if (hasStyle_) writer_.WriteTxr(TXR_CHAR_STYLE, 0, 0);
    writer_.WriteTxr(TXR_LINK, 0, 0);
    for (const auto& [token, id] : spans_) writer_.WriteTxr(token, 0, reinterpret_cast<uintptr_t>(&id));
  }
  // Called by the engine. Exceptions must not reach the engine, so they are stored and thrown later.
  static int ReceiveToken(void* context, uint32_t token, uintptr_t a, uintptr_t b) {
    auto& self = *static_cast<VersionText*>(context);
    try {
      if (token == TXR_CHAR_STYLE) self.hasStyle_ = a != 0;
      if (token == TXR_CUSTOM_HEADING) self.hasHeading_ = true;
      if ((token == TXR_FIELD || token == TXR_HIGHLIGHTER) && a)
        self.spans_.emplace_back(token, *reinterpret_cast<const tagTAVID*>(b));
      self.writer_.WriteTxr(token, a, b);
    } catch (...) {
      self.failure_ = std::current_exception();
    }
    return self.failure_ == nullptr;
  }

  std::vector<uint8_t> text_;
  common::CWriteSIF writer_{this, nullptr, common::SifMode::kStored};
  bool hasStyle_ = false, hasHeading_ = false;
  // Fields and highlighters that have begun, even if they have already ended.
  std::vector<std::pair<uint32_t, tagTAVID>> spans_;
  std::exception_ptr failure_;
};

// Writes the merged text. The writer is always closed, even after an exception.
class MergedText {
 public:
  explicit MergedText(RECONCILECALLBACK& table) : table_(table) {
    Check(table, table.Reconcile_WriteOpen(&table, &table.writer));
  }
  ~MergedText() {
    if (table_.writer) Close();
  }
  MergedText(const MergedText&) = delete;
  MergedText& operator=(const MergedText&) = delete;

  void Write(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    Check(table_, table_.Reconcile_WriteRecord(&table_, table_.writer, token, a, b));
  }
  void WriteText(common::Bytes text, bool withHeading) {
    struct Copy {
      RECONCILECALLBACK& table;
      const bool withHeading;
      int32_t result = 0;
    } copy{table_, withHeading};
    const auto write = [](void* context, uint32_t token, uintptr_t a, uintptr_t b) -> int {
      auto& [table, withHeading, result] = *static_cast<Copy*>(context);
      if (token == TXR_CUSTOM_HEADING && !withHeading) return true;
      result = table.Reconcile_WriteRecord(&table, table.writer, token, a, b);
      return result == 0;
    };
    common::CReadSIF(write, &copy, text);
    Check(table_, copy.result);
  }
  int32_t Close() {
    tagRECONWRITE* writer = table_.writer;
    table_.writer = nullptr;
    return table_.Reconcile_WriteClose(&table_, writer);
  }

 private:
  RECONCILECALLBACK& table_;
};

}  // namespace

RecordVersionMerger::RecordVersionMerger(RECONCILECALLBACK& callbacks, uint32_t options) {
  for (size_t i : kCreationOrder) {
    const Version& version = kVersions[i];
    if (!(options & version.option)) continue;
    if (callbacks.Reconcile_GetFieldID(&callbacks, version.field, &fields_[i]) == 0) continue;
    const tagTAVCHARA format = GetFormat(version);
    Check(callbacks, callbacks.Reconcile_CreateField(&callbacks, version.field, &fields_[i], &format));
  }
}

// A record can have only one heading, which is displayed in the table of contents. It is taken from the last
// version that has one. The heading of the hidden version is only used if no other version has one.
void RecordVersionMerger::Write(RECONCILECALLBACK& callbacks) const {
  std::array<std::optional<VersionText>, std::size(kVersions)> texts;
  size_t last = 0;
  std::optional<size_t> heading;
  for (size_t i = 0; i < fields_.size(); ++i) {
    if (IsNone(fields_[i])) continue;
    last = i;
    texts[i].emplace(callbacks, kVersions[i].number);
    if (texts[i]->HasHeading() && !(heading && kVersions[i].isHidden)) heading = i;
  }
  MergedText merged(callbacks);
  for (size_t i = 0; i < fields_.size(); ++i) {
    if (!texts[i]) continue;
    const auto field = reinterpret_cast<uintptr_t>(&fields_[i]);
    merged.Write(TXR_FIELD, 1, field);
    merged.WriteText(texts[i]->Get(), i == heading);
    if (i < last) merged.Write(TXR_END_PARA);
    merged.Write(TXR_FIELD, 0, field);
  }
  Check(callbacks, merged.Close());
}

}  // namespace language
