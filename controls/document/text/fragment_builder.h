// From tokens to text.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "controls/document/text/record.h"
#include "controls/document/text/tokens.h"

namespace document {

class FragmentBuilder {
 public:
  enum class Fault { kNone, kTableInTable, kTableTooLarge, kTooLong, kNoMemory };

  explicit FragmentBuilder(TokenOrder order = TokenOrder::kStored) : order_(order) {}

  // Takes one token, and passes over those that say nothing about text. False from the first fault on.
  bool AddToken(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) noexcept;
  // The same as a TXRPROC, whose context is the builder.
  static int Proc(void* builder, uint32_t token, uintptr_t a, uintptr_t b);

  // Ends what is still open. Nothing after a fault.
  std::optional<Fragment> Finish();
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
  uint64_t length_ = 0;         // of the record so far
  uint64_t coveredPlaces_ = 0;  // places of its tables
  uint64_t copiedBytes_ = 0;
  std::set<tagTAVID> groups_;
  std::optional<OpenTable> table_;
  Paragraph paragraph_;
  Run run_;                  // what the next character is like
  Link* newLink_ = nullptr;  // when the token before made one
  // Several tokens often change the attributes before a character comes: only then are they looked up.
  CharAttributes attributes_;
  bool attributesChanged_ = false;
};

}  // namespace document
