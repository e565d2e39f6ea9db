// Keeps track of records, paragraphs and nested texts such as popups and headers. It counts them, and logs
// problems that would make the infobase writer reject or lose content.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "filters/kit/messages.h"
#include "validate/base/cross_reference_database.h"

namespace validate {

class StructureChecker {
 public:
  // `maxRecordSize` is the maximum number of characters in a record, or 0 for no limit.
  StructureChecker(const flt::Messages& messages, BDataTree& tree, uint64_t maxRecordSize)
      : messages_(messages), data_(tree.data), documents_(tree.documents), maxRecordSize_(maxRecordSize) {}

  // Returns whether the infobase writer would reject this code in the current text, for example a bookmark in
  // a header.
  bool ExcludesCode(TFCODE code) const;
  void ProcessCode(const flt::Code& code);
  void FinishCheck() { CloseRecord(); }

  bool IsNested() const { return texts_.size() > 1; }
  // Returns the number of the current record, or 0 in a text outside the records, such as a header.
  uint32_t GetRecord() const {
    return texts_.back().isOutsideRecords ? 0 : data_.GetTfCodeCount(kTotalRecords);
  }
  tagFLTPOSINFO GetPosition() const;

 private:
  enum class Kind { kRecords, kPopup, kNote, kNamedPopup, kCapture, kPageLayout, kInformation };
  struct NestingItem {
    Kind kind = Kind::kRecords;
    bool isOutsideRecords = false;
    uint64_t start = 0;
    bool paragraphHasText = false, awaitsLinkText = false;
    uint32_t paraStyles = 0, notes = 0;  // in the current paragraph
    std::string paraStyle;               // the last style of the current paragraph
  };

  bool ProcessText(const flt::Code& code);
  bool ProcessNesting(TFCODE code);
  void CountCharacters(uint64_t characterCount);
  void BeginRecord();
  void CloseRecord();
  void CloseParagraph();
  void NestAttr(Kind kind);
  // Ends the current text and returns its size in characters. Returns nullopt if the current text is of
  // another kind.
  std::optional<uint64_t> UnNestAttr(Kind kind);
  bool ClosePopup(Kind kind);
  void CloseResource();
  void LogForRecord(uint32_t messageId, flt::Inserts inserts) const;

  flt::Messages messages_;
  WholeData& data_;
  const Documents& documents_;
  const uint64_t maxRecordSize_;
  std::vector<NestingItem> texts_{1};
  uint64_t position_ = 0;  // number of characters in all texts so far
  uint64_t recordSize_ = 0;
  bool recordIsOpen_ = false, recordHasAttributes_ = false;
};

}  // namespace validate
