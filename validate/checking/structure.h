// Follows records, paragraphs and the texts inside and beside them, counts them, and logs what the infobase
// would lose or refuse.
#pragma once

#include <optional>
#include <vector>

#include "filters/kit/messages.h"
#include "validate/base/data_tree.h"

namespace validate {

class StructureChecker {
 public:
  // A size of 0 is no limit.
  StructureChecker(const flt::Messages& messages, BDataTree& tree, uint64_t largestRecord)
      : messages_(messages), data_(tree.data), documents_(tree.documents), maxRecordSize_(largestRecord) {}

  // Whether the infobase writer refuses this code in the text that is open.
  bool Excludes(TFCODE code) const;
  void ProcessCode(const flt::Code& code);
  void Finish() { CloseRecord(); }

  bool IsNested() const { return texts_.size() > 1; }
  // The records so far; 0 in a text that belongs to none.
  uint32_t GetRecord() const {
    return texts_.back().isOutsideRecords ? 0 : data_.GetTfCodeCount(kTotalRecords);
  }
  tagFLTPOSINFO GetPosition() const;

 private:
  enum class Kind { kRecords, kPopup, kNote, kNamedPopup, kCapture, kPageLayout, kInformation };
  struct NestingItem {
    Kind kind = Kind::kRecords;
    bool isOutsideRecords = false;  // it lies in no record
    uint64_t start = 0;
    bool paragraphHasText = false, awaitsLinkText = false;
    uint32_t paraStyles = 0, notes = 0;  // of its paragraph
  };

  bool ProcessText(const flt::Code& code);
  bool ProcessNesting(TFCODE code);
  void CountCharacters(uint64_t characters);
  void BeginRecord();
  void CloseRecord();
  void CloseParagraph();
  void NestAttr(Kind kind);
  // The size of the text that ends; none when no such text is open.
  std::optional<uint64_t> UnNestAttr(Kind kind);
  bool ClosePopup(Kind kind);
  void CloseResource();
  void LogForRecord(uint32_t messageId, flt::Inserts inserts) const;

  flt::Messages messages_;
  WholeData& data_;
  const Documents& documents_;
  const uint64_t maxRecordSize_;
  std::vector<NestingItem> texts_{1};
  uint64_t position_ = 0;  // in all texts together
  uint64_t recordSize_ = 0;
  bool recordIsOpen_ = false, recordHasAttributes_ = false;
};

}  // namespace validate
