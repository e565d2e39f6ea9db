// Builds a text fragment from tokens, the form in which the manager passes the contents of records.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "controls/document/text/formatted_record_text.h"
#include "controls/document/text/token_definitions.h"

namespace document {

class TokenToRecordConverter {
 public:
  enum class Fault { kNone, kTableInTable, kTableTooLarge, kTooLong, kNoMemory };

  explicit TokenToRecordConverter(TokenOrder order = TokenOrder::kStored) : order_(order) {}

  // Processes a token. Tokens that don't concern the text are ignored. Returns false if this or an earlier
  // token caused a fault.
  bool AddToken(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) noexcept;
  // Calls `AddToken`. Can be passed as a TXRPROC with a pointer to the converter as its context.
  static int OnToken(void* builder, uint32_t token, uintptr_t a, uintptr_t b);

  // Ends the current record, and returns the complete fragment. Returns nothing if a fault has occurred.
  std::optional<Fragment> FinishFragment();
  Fault GetFault() const { return fault_; }

 private:
  struct OpenTable {
    tagTAVTABLE format = EmptyFormat<tagTAVTABLE>();
    std::vector<UnplacedCell> cells{1};
  };

  void HandleText(uint32_t token, uintptr_t a, uintptr_t b);
  void HandleCharAttribute(uint32_t token, uintptr_t a, uintptr_t b);
  void HandleMark(uint32_t token, uintptr_t a, uintptr_t b);
  void HandleParagraphToken(uint32_t token, uintptr_t a);
  void HandleTableToken(uint32_t token, uintptr_t a);
  void HandleRecordToken(uint32_t token, uintptr_t a, uintptr_t b);

  void BeginField(const tagTAVID& field);
  void EndField(const tagTAVID& field);
  LinkPtr MakeLink(uintptr_t linkRecord);
  void CountCopiedBytes(uint64_t bytes);
  void Append(std::string_view characters);
  void AppendText(std::string_view text);
  void EndParagraph();
  void EndTable();
  void EndRecord();

  TokenOrder order_;
  Fault fault_ = Fault::kNone;
  Fragment fragment_;

  Record record_;
  uint64_t length_ = 0;         // characters in the current record so far
  uint64_t coveredPlaces_ = 0;  // positions covered by merged cells in the tables of the current record
  uint64_t copiedBytes_ = 0;
  std::set<tagTAVID> groups_;
  std::optional<OpenTable> table_;
  Paragraph paragraph_;
  Run run_;                  // attributes of the next character
  Link* newLink_ = nullptr;  // the link or note that the previous token created, or null
  // Often, several tokens change the attributes before the next character. To save time, they are collected
  // here, and `run_.attributes` is updated only when a character is appended.
  CharAttributes attributes_;
  bool attributesChanged_ = false;
  struct FieldStart {
    uint64_t length;   // number of characters before the field
    size_t markCount;  // number of marks in the paragraph before the field
  };
  std::vector<FieldStart> fieldStarts_;  // for each field in `attributes_`
  // Only for the order kRange: attributes of the previous character. All fields begin again in each run, even
  // if they continue.
  InternedValue<CharAttributes> attributesBeforeRun_;
};

}  // namespace document
