// The tokens of one record, popup or header, collected in the order in which they become codes.
//
// Tokens name a paragraph's style and format anywhere in it, and tell of a heading, a table's width or a
// header row only afterwards. Codes say these things first, so each has its place kept and is filled in when
// it is known.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "filters/framework/infobase/host.h"

namespace framework::infobase {

class RecordContent {
 public:
  enum class Kind {
    kRecord,
    kPopup,   // or a note: its first field stands for the whole of it
    kObject,  // a header, a footer or a named popup
  };
  // A token, or a code that is sent as it is. `a` and `b` are the token's, but for those that are copies.
  struct Node {
    uint32_t code;
    bool aIsCopy = false, bIsCopy = false;
    uintptr_t a = 0, b = 0;
  };
  // Where the heading of a record is.
  enum class Heading {
    kDefault,       // as a writer takes it when it is not told: the first paragraph
    kFromStart,     // from the start to its mark
    kBetweenMarks,  // between two marks
  };

  explicit RecordContent(Kind kind) : kind_(kind) { Clear(); }

  // Takes any token but the break between records, and TF_WAYPOST_DATA.
  void Add(uint32_t token, uintptr_t a, uintptr_t b);
  // A TXRPROC whose context is this.
  static int CollectToken(void* content, uint32_t token, uintptr_t a, uintptr_t b) noexcept;
  // Ends what the tokens have left open. Throws what Collect could not.
  void Finish();
  void Clear();

  bool HasTokens() const { return state_.hasTokens; }
  const std::vector<Node>& Nodes() const { return nodes_; }
  // A node's words, with a copy's address. Texts have a zero behind them.
  uintptr_t FirstArgument(const Node& node) const {
    return node.aIsCopy ? ToInteger(&copies_[node.a]) : node.a;
  }
  uintptr_t SecondArgument(const Node& node) const {
    return node.bIsCopy ? ToInteger(&copies_[node.b]) : node.b;
  }
  // That of TXR_LINK with a link, or TXR_NOTE.
  tagTAVLINKA Link(const Node& node) const;

  const tagTAVID& Id() const { return state_.id; }
  const tagTAVID& Level() const { return state_.level; }
  const std::vector<tagTAVID>& Groups() const { return groups_; }
  const std::optional<tagTAVID>& PopupField() const { return state_.popupField; }
  Heading GetHeading() const;

 private:
  struct Table {
    size_t node, row = 0, cell = 0;  // their places
    bool inFirstRow = true;
    uint32_t extraColumns = 0;
  };
  struct State {
    bool hasTokens = false, ranOutOfMemory = false;
    tagTAVID id{}, level{};
    std::optional<tagTAVID> popupField;
    size_t paragraph = 0;  // the place of its style; its format and counts follow
    std::optional<Table> table;
    bool hasContent = false;  // since the start or the heading's end
    bool headingBeginsInside = false, headingEnded = false, headingHasParagraphs = false;
  };

  uintptr_t Copy(const void* data, size_t size);
  template <class T>
  Node MakeNodeWithCopy(uint32_t code, uintptr_t record, uintptr_t b = 0) {
    return {code, record != 0, false, record ? Copy(ToPointer<T>(record), sizeof(T)) : 0, b};
  }
  template <class T>
  void SetSecondArgumentCopy(Node& node, uintptr_t record) {
    node.bIsCopy = record != 0;
    node.b = record ? Copy(ToPointer<T>(record), sizeof(T)) : 0;
  }

  void AddContent(const Node& node);
  void AddBytes(uint32_t token, uintptr_t bytes, uintptr_t count);
  void AddBreak(uint32_t token, uintptr_t a);
  void AddRecordToken(uint32_t token, uintptr_t a, uintptr_t b);
  void AddHeadingMark(bool isBegin);
  void AddSpan(uint32_t token, uintptr_t isBegin, uintptr_t id);
  void AddLink(uint32_t token, const tagTAVLINKA* link, uintptr_t style);
  void AddWaypost(uintptr_t kind, uintptr_t data);
  void SetParaFormat(const tagTAVPARA& format);
  void AddTableToken(uint32_t token, uintptr_t a);
  void BeginParagraph();
  void BeginTable();
  void BeginRow();
  void BeginCell();
  void EndTable();

  Kind kind_;
  std::vector<Node> nodes_;
  std::vector<uint64_t> copies_;  // aligned for every record
  std::vector<tagTAVID> groups_;
  State state_;
};

}  // namespace framework::infobase
