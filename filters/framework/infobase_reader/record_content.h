// Collects the tokens of one record, popup or header. Tokens are the elements in which an infobase stores
// text and formats, and the reader will convert them to filter codes.
//
// In an infobase, the style and format of a paragraph can be anywhere among its tokens, and the extent of a
// heading or the width of a table is known only at its end. In contrast, filter codes must specify all this
// at the beginning. Therefore, the tokens are collected in a list of nodes. Some nodes are reserved at the
// beginning, and are filled in as soon as the information is known.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "filters/framework/infobase/filter_error_logger.h"

namespace framework::infobase {

class RecordContent {
 public:
  enum class Kind {
    kRecord,
    kPopup,   // a popup or note; the first field in its text applies to the whole text
    kObject,  // a header, a footer or a named popup
  };
  // A token with its two arguments, or a code that is sent unchanged. If an argument pointed to data, the
  // data has been copied, and the argument is the position of the copy in `copies_`.
  struct Node {
    uint32_t code;
    bool aIsCopy = false, bIsCopy = false;
    uintptr_t a = 0, b = 0;
  };
  // Specifies which part of a record is its heading.
  enum class Heading {
    kDefault,       // the first paragraph, as writers assume by default
    kFromStart,     // from the beginning of the record to the end mark
    kBetweenMarks,  // between a beginning and an end mark
  };

  explicit RecordContent(Kind kind) : kind_(kind) { Clear(); }

  // Adds a token or the code TF_WAYPOST_DATA. The only token that isn't accepted is the break between
  // records.
  void Add(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  // Does the same as `Add`, but can be passed to manager functions as a TXRPROC. `content` points to the
  // `RecordContent`.
  static int CollectToken(void* content, uint32_t token, uintptr_t firstArgument,
                          uintptr_t secondArgument) noexcept;
  // Must be called after the last token. Ends a table that is still open. Throws std::bad_alloc if
  // `CollectToken` could not store a token.
  void FinishRecord();
  void Clear();

  bool HasTokens() const { return state_.hasTokens; }
  const std::vector<Node>& Nodes() const { return nodes_; }
  // These functions return the arguments of a node. If an argument has been copied, they return the current
  // address of the copy. Copied text has a terminating zero.
  uintptr_t FirstArgument(const Node& node) const {
    return node.aIsCopy ? ToInteger(&copies_[node.a]) : node.a;
  }
  uintptr_t SecondArgument(const Node& node) const {
    return node.bIsCopy ? ToInteger(&copies_[node.b]) : node.b;
  }
  // Returns the link in a node with the token TXR_NOTE or TXR_LINK. The node must not be the end of a link,
  // which also has the token TXR_LINK but no data.
  tagTAVLINKA Link(const Node& node) const;

  const tagTAVID& Id() const { return state_.id; }
  const tagTAVID& Level() const { return state_.level; }
  const std::vector<tagTAVID>& Groups() const { return groups_; }
  const std::optional<tagTAVID>& PopupField() const { return state_.popupField; }
  Heading GetHeading() const;

 private:
  struct Table {
    // Positions of the nodes that begin the table, its current row and its current cell.
    size_t node, row = 0, cell = 0;
    bool inFirstRow = true;
    uint32_t extraColumns = 0;
  };
  struct State {
    bool hasTokens = false, ranOutOfMemory = false;
    tagTAVID id{}, level{};
    std::optional<tagTAVID> popupField;
    // Position of the node for the paragraph's style. The nodes for its format and its counts follow.
    size_t paragraph = 0;
    std::optional<Table> table;
    // Whether any content has been added since the record began or its heading ended.
    bool hasContent = false;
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
  void AddBreak(uint32_t token, uintptr_t firstArgument);
  void AddRecordToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  void AddHeadingMark(bool isBegin);
  void AddSpan(uint32_t token, uintptr_t isBegin, uintptr_t id);
  void AddLink(uint32_t token, const tagTAVLINKA* link, uintptr_t style);
  void AddWaypost(uintptr_t kind, uintptr_t data);
  void SetParaFormat(const tagTAVPARA& format);
  void AddTableToken(uint32_t token, uintptr_t firstArgument);
  void BeginParagraph();
  void BeginTable();
  void BeginRow();
  void BeginCell();
  void EndTable();

  Kind kind_;
  std::vector<Node> nodes_;
  std::vector<uint64_t> copies_;  // copied data; each copy begins at a multiple of 8 bytes, as structures
                                  // require
  std::vector<tagTAVID> groups_;
  State state_;
};

}  // namespace framework::infobase
