#include "engine/reconcile/merged_text.h"

#include <algorithm>

#include "engine/model/fields_and_bookmarks.h"
#include "engine/reconcile/document_table_normalization.h"
#include "engine/reconcile/record_text_rewriter.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "language/record_merging/record_text_merging_interface.h"

namespace engine {
namespace {

// The bits of TXR_CELL that mark a header cell. The other bits contain the size of the cell.
constexpr uintptr_t kHeaderCell = 3;

// Counts the paragraphs in a sequence of tokens. A table counts as one paragraph.
class Paragraphs {
 public:
  size_t Advance(uint32_t token) {
    const size_t present = next_;
    if (token == TXR_BEGIN_TABLE) isInTable_ = true;
    if (token == TXR_END_TABLE) isInTable_ = false;
    if (EndsParagraph(token) || token == TXR_END_TABLE) ++next_;
    return present;
  }
  bool EndsParagraph(uint32_t token) const { return token == TXR_END_PARA && !isInTable_; }

 private:
  size_t next_ = 0;
  bool isInTable_ = false;
};

bool IsCharacter(uint32_t token) {
  return token == TXR_TEXT || token == TXR_TAB || token == TXR_NEW_LINE || token == TXR_HARD_SPACE ||
         token == TXR_PICTURE || token == TXR_GENERATE;
}

// Reports whether a token applies to a whole paragraph. If the text was typed in a text window, such tokens
// are at the start of the paragraph. In imported text, they can be anywhere in the paragraph.
bool AppliesToParagraph(uint32_t token) {
  return token == TXR_PARA_STYLE || token == TXR_PARAFORMAT || token == TXR_NOTE ||
         token == TXR_TABLEFORMAT || token == TXR_CELL || token == TXR_CELLFORMAT;
}

bool IsMark(uint32_t token) {
  return token == TXR_BOOKMARK || token == TXR_JUMPDEST || token == TXR_CUSTOM_HEADING ||
         token == TXR_COMMENT || token == TXR_SCRIPT || token == TXR_PARA_PROXIMITY ||
         token == TXR_SENT_PROXIMITY;
}

void AddTo(uint64_t& hash, common::Bytes bytes) {
  for (const uint8_t byte : bytes) hash = (hash ^ byte) * 0x100000001B3;
}

std::string GetValueName(const STAVID& record) {
  char name[48];
  snprintf(name, sizeof name, "_Merged%08x%08x%08x%08x", record.replicaHigh, record.replicaLow, record.second,
           record.serial);
  return name;
}

}  // namespace

MergedText::MergedText(CInfobase& infobase, std::vector<uint8_t> text) : text_(std::move(text)) {
  const auto find = [&](const char* name) {
    return FindFieldId(infobase, name, kFieldClass).value_or(STAVID{});
  };
  shadow_ = find(SRVREC_SHADOW_FIELD);
  original_ = find(SRVREC_ORIGINAL_MASTER_FIELD);
  new_ = find(SRVREC_NEW_MASTER_FIELD);

  Paragraphs paragraphs;
  RecordTextRewriter formats;
  std::vector<bool> hasText;
  ForEachToken(text_, [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (formats.SetFormatFromToken(token, a, b)) return;
    const size_t at = paragraphs.Advance(token);
    if (at >= paragraphs_.size()) {
      paragraphs_.resize(at + 1, Part::kOwn);
      hasText.resize(at + 1);
    }
    if (!IsCharacter(token) && (token != TXR_END_PARA || hasText[at])) return;
    const Part part = formats.IsInField(shadow_)     ? Part::kOwn
                      : formats.IsInField(original_) ? Part::kOriginal
                      : formats.IsInField(new_)      ? Part::kNew
                                                     : Part::kOwn;
    paragraphs_[at] = !hasText[at] || part == paragraphs_[at] ? part : Part::kOwn;
    hasText[at] = true;
  });
}

// Calculates a hash of one version. Texts that look the same have the same hash, even if they are stored
// differently. Highlighters in the master's original version are ignored, because they don't mean that the
// reader has changed this version. It is hidden, but when the reader highlights the text around it, it is
// highlighted, too.
uint64_t MergedText::HashPart(Part part) const {
  if (!std::ranges::count(paragraphs_, part)) return 0;
  Paragraphs paragraphs;
  RecordTextRewriter text, formats;
  text.omittedFields = {shadow_, original_, new_};
  bool isEndDue = false;
  ForEachToken(NormalizeTables(text_), [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (token == TXR_HIGHLIGHTER && part == Part::kOriginal) return;
    if (text.SetFormatFromToken(token, a, b)) return;
    const bool endsParagraph = paragraphs.EndsParagraph(token);
    if (paragraphs_[paragraphs.Advance(token)] != part || token == TXR_GROUP || token == TXR_CUSTOM_HEADING)
      return;
    if (std::exchange(isEndDue, endsParagraph))
      for (RecordTextRewriter* copy : {&text, &formats}) copy->Write(TXR_END_PARA);
    if (endsParagraph) return;
    // Ignore the size of cells, because text windows change it so that the cells fill the table.
    if (token == TXR_CELL && (a &= kHeaderCell) == 0) return;
    if (AppliesToParagraph(token)) return formats.Write(token, a, b);
    if (token == TXR_BEGIN_TABLE || token == TXR_COLBRK || token == TXR_ROWBRK || token == TXR_END_PARA)
      formats.Write(token);
    if (IsCharacter(token))
      text.WriteWithFormats(token, a, b);
    else
      text.Write(token, a, b);
  });
  uint64_t hash = 0xCBF29CE484222325;
  AddTo(hash, text.FinishText());
  AddTo(hash, formats.FinishText());
  return std::max<uint64_t>(hash, 1);
}

std::optional<std::vector<uint8_t>> MergedText::GetReaderText(const VersionHashes& unchangedHashes) const {
  const VersionHashes hashes = GetVersionHashes();
  const auto isKept = [&](Part part) {
    const size_t version = part == Part::kOriginal ? 0 : 1;
    return part == Part::kOwn || hashes[version] != unchangedHashes[version];
  };
  const auto last = std::find_if(paragraphs_.rbegin(), paragraphs_.rend(), isKept);
  const bool isNewLeft = std::ranges::count(paragraphs_, Part::kNew) != 0;
  if (last == paragraphs_.rend() && isNewLeft) return {};
  const auto lastKept = static_cast<size_t>(paragraphs_.rend() - last) - 1;

  Paragraphs paragraphs;
  RecordTextRewriter own;
  own.omittedFields = {shadow_};
  ForEachToken(text_, [&](uint32_t token, uintptr_t a, uintptr_t b) {
    if (own.SetFormatFromToken(token, a, b)) return;
    const bool endsParagraph = paragraphs.EndsParagraph(token);
    const size_t at = paragraphs.Advance(token);
    if (!isKept(paragraphs_[at])) return;
    if (endsParagraph && at == lastKept && last != paragraphs_.rbegin()) return;
    const bool isPlain =
        AppliesToParagraph(token) || IsMark(token) || token == TXR_GROUP || token == TXR_BEGIN_TABLE;
    if (isPlain)
      own.Write(token, a, b);
    else
      own.WriteWithFormats(token, a, b);
  });
  return own.FinishText();
}

bool MergedText::HasOriginalWords() const {
  std::string own, original;
  Paragraphs paragraphs;
  ForEachToken(text_, [&](uint32_t token, uintptr_t a, uintptr_t b) {
    const size_t at = paragraphs.Advance(token);
    // `paragraphs_` doesn't include a last paragraph that contains only formats.
    if (token != TXR_TEXT || paragraphs_[at] == Part::kNew) return;
    (paragraphs_[at] == Part::kOwn ? own : original).append(reinterpret_cast<const char*>(a), b);
  });
  return own == original;
}

void StoreVersionHashes(CInfobase& infobase, const STAVID& record, const VersionHashes& hashes) {
  common::ByteWriter out;
  for (const uint64_t hash : hashes) out.WriteU64(hash);
  storage::RegistryBinarySave(infobase.GetWorkingTransaction(), GetValueName(record), out.Get());
}

VersionHashes GetStoredVersionHashes(CInfobase& infobase, const STAVID& record) {
  const auto stored = storage::RegistryBinaryRetrieve(infobase.GetWorkingTransaction(), GetValueName(record));
  if (!stored || stored->size() != sizeof(VersionHashes)) return {};
  common::ByteReader in(*stored);
  const uint64_t original = in.ReadU64();
  return {original, in.ReadU64()};
}

}  // namespace engine
