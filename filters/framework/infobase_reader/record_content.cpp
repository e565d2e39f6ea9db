/*
 * Collects the tokens of a record or a popup in a flat list of nodes, so that they can be sent
 * after the whole text is known. Formats can arrive after the text has begun; therefore
 * paragraphs, tables, rows and cells start with placeholder nodes, which later tokens overwrite
 * through positions kept in `state_`. Data behind token pointers is copied to `copies_`, and the
 * nodes refer to it by position. `FinishRecord` must follow the last token, and `Clear` prepares
 * the object for the next record.
 */
#include "filters/framework/infobase_reader/record_content.h"

#include <algorithm>
#include <cstring>

#include "filters/kit/character_and_paragraph_formats.h"

namespace framework::infobase {
namespace {

// Each paragraph begins with three nodes: its style, its format, and its counts of line ends and tabs. These
// are the distances of the second and the third node from the first one.
constexpr size_t kFormatPlace = 1, kCountsPlace = 2;
// A paragraph's counts are a single number: the upper half is the number of line ends, and the lower half the
// number of tabs.
constexpr uint32_t kOneLineEnd = 0x10000, kMaxCount = 0xFFFE;

// `EndTable` combines these with the column count in one number.
constexpr uint32_t kAllTableFlags = FLTTABLE_AUTOMATIC | FLTTABLE_NO_BREAKS | FLTTABLE_EARLY_FORMATS;
// Bits in the first argument of TF_WAYPOST_DATA. The first two are flags, which specify that the second
// argument points to a structure or a string. This data must be copied. The other bits contain the kind of
// data.
constexpr uint32_t kWaypostRecord = 0x80000000, kWaypostText = 0x40000000, kWaypostKind = 0x0FFFFFFF;

}  // namespace

void RecordContent::Add(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  // Set even for tokens that are ignored below, unlike `hasContent`, which is set only for
  // material such as text, breaks and pictures.
  state_.hasTokens = true;
  switch (token) {
    case TXR_TEXT:
    case TXR_COMMENT:
    case TXR_DATA_BLOCK:
      return AddBytes(token, firstArgument, secondArgument);
    case TXR_TAB:
    case TXR_NEW_LINE:
    case TXR_END_PARA:
      return AddBreak(token, firstArgument);
    case TXR_GENERATE:
    case TXR_PARA_PROXIMITY:
    case TXR_HARD_SPACE:
    case TXR_SENT_PROXIMITY:
      return AddContent({.code = token, .a = firstArgument, .b = secondArgument});
    case TXR_RECORD_ID:
    case TXR_LEVEL_ID:
    case TXR_CUSTOM_HEADING:
    case TXR_GROUP:
    case TXR_PAGE_BREAK:
      if (kind_ == Kind::kRecord) AddRecordToken(token, firstArgument, secondArgument);
      return;
    case TXR_FIELD:
    case TXR_HIGHLIGHTER:
      return AddSpan(token, firstArgument, secondArgument);
    case TXR_CHAR_STYLE:
      return nodes_.push_back(MakeNodeWithCopy<tagTAVID>(token, firstArgument));
    case TXR_JUMPDEST:
    case TXR_BOOKMARK:
      if (firstArgument) nodes_.push_back(MakeNodeWithCopy<tagTAVID>(token, firstArgument));
      return;
    case TXR_CHARFORMAT:
      if (firstArgument)
        nodes_.push_back(MakeNodeWithCopy<tagTAVCHARA>(token, firstArgument, secondArgument));
      return;
    case TXR_PARA_STYLE:
      // Overwrites the placeholder at the start of the paragraph, so the last style wins, wherever
      // in the paragraph it arrives.
      nodes_[state_.paragraph] = MakeNodeWithCopy<tagTAVID>(token, firstArgument);
      return;
    case TXR_PARAFORMAT:
      if (firstArgument) SetParaFormat(*ToPointer<tagTAVPARA>(firstArgument));
      return;
    case TXR_BEGIN_TABLE:
      return BeginTable();
    case TXR_TABLEFORMAT:
    case TXR_CELL:
    case TXR_CELLFORMAT:
    case TXR_COLBRK:
    case TXR_ROWBRK:
    case TXR_END_TABLE:
      // Table tokens outside a table are dropped, because there are no placeholders that they
      // could fill in.
      if (state_.table) AddTableToken(token, firstArgument);
      return;
    case TXR_LINK:
    case TXR_NOTE:
      return AddLink(token, ToPointer<tagTAVLINKA>(firstArgument), secondArgument);
    case TXR_PICTURE:
      if (!firstArgument) return;
      AddContent(MakeNodeWithCopy<tagTAVID>(token, firstArgument));
      return SetSecondArgumentCopy<tagTAVXPICTURE>(nodes_.back(), secondArgument);
    case TF_WAYPOST_DATA:
      return AddWaypost(firstArgument, secondArgument);
    default:
      // Other tokens in the manager's range are kept with their arguments as they are, without
      // copying what these may point to. Unknown tokens are dropped.
      if (token < TXR_TOKEN_COUNT) nodes_.push_back({.code = token, .a = firstArgument, .b = secondArgument});
  }
}

// The manager calls this, so no exception may pass through. Lack of memory is recorded and stops
// the manager with 0; `FinishRecord` throws it again later. Another exception would end the
// program, because the function is `noexcept`.
int RecordContent::CollectToken(void* content, uint32_t token, uintptr_t firstArgument,
                                uintptr_t secondArgument) noexcept {
  try {
    static_cast<RecordContent*>(content)->Add(token, firstArgument, secondArgument);
    return 1;
  } catch (const std::bad_alloc&) {
    static_cast<RecordContent*>(content)->state_.ranOutOfMemory = true;
    return 0;
  }
}

void RecordContent::FinishRecord() {
  // This comes first, because the nodes are incomplete and `EndTable` would add more.
  if (state_.ranOutOfMemory) throw std::bad_alloc();
  if (state_.table) EndTable();
}

void RecordContent::Clear() {
  nodes_.clear();
  copies_.clear();
  groups_.clear();
  state_ = {};
  // `Add` writes to the current paragraph's placeholders without checking that they exist, so even
  // an empty object needs a first paragraph.
  BeginParagraph();
}

// Turns the positions that `AddLink` stored back into pointers. They are valid only until more
// data is added or the content is cleared.
tagTAVLINKA RecordContent::Link(const Node& node) const {
  tagTAVLINKA link = *ToPointer<tagTAVLINKA>(FirstArgument(node));
  link.data = &copies_[ToInteger(link.data)];
  link.content = &copies_[ToInteger(link.content)];
  return link;
}

RecordContent::Heading RecordContent::GetHeading() const {
  if (state_.headingBeginsInside) return Heading::kBetweenMarks;
  // `hasContent` is reset at the end mark, so here it means content after the heading. For
  // example, "A", end mark, "B" gives `kFromStart`. "A" and an end mark alone give `kDefault`,
  // unless a paragraph ended before the mark.
  const bool isCustom = state_.headingEnded && (state_.hasContent || state_.headingHasParagraphs);
  return isCustom ? Heading::kFromStart : Heading::kDefault;
}

// Copies data for a node. Returns the position of the copy and not its address, because the address changes
// when more data is added.
uintptr_t RecordContent::Copy(const void* data, size_t size) {
  const size_t position = copies_.size();
  // Reserves whole 8-byte units, which keeps copied structures aligned, and always one more than
  // the full units. So 0 bytes take one unit, and 8 or 10 bytes take two. The new units are zero,
  // so a copied string is always followed by a null byte, and even an empty copy has a valid
  // position.
  copies_.resize(position + size / sizeof(uint64_t) + 1);
  if (size > 0) std::memcpy(&copies_[position], data, size);
  return position;
}

void RecordContent::AddContent(const Node& node) {
  nodes_.push_back(node);
  state_.hasContent = true;
}

void RecordContent::AddBytes(uint32_t token, uintptr_t bytes, uintptr_t count) {
  const auto size = static_cast<uint32_t>(count);
  if (!bytes || size == 0) return;
  nodes_.push_back({token, true, false, Copy(ToPointer<char>(bytes), size), size});
  // A data block isn't visible text, so it doesn't count as content.
  state_.hasContent |= token != TXR_DATA_BLOCK;
}

void RecordContent::AddBreak(uint32_t token, uintptr_t firstArgument) {
  const uint32_t tabs = std::max<uint32_t>(static_cast<uint32_t>(firstArgument), 1);
  AddContent({.code = token, .a = tabs});
  // The reference is taken only now, because adding the node above can move the list.
  uintptr_t& counts = nodes_[state_.paragraph + kCountsPlace].b;
  // A count that would exceed the maximum isn't added, as it could spill into the number of line
  // ends. The tab node itself is kept. Two tabs and one line end give 0x10002.
  if (token == TXR_TAB && counts % kOneLineEnd + tabs <= kMaxCount) counts += tabs;
  if (token == TXR_NEW_LINE && counts / kOneLineEnd < kMaxCount) counts += kOneLineEnd;
  if (token != TXR_END_PARA) return;
  // Paragraphs count only until the end mark. `GetHeading` uses this to recognize a heading of
  // more than one paragraph.
  state_.headingHasParagraphs |= !state_.headingEnded;
  BeginParagraph();
}

void RecordContent::AddRecordToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  if (token == TXR_PAGE_BREAK) return AddContent({token});
  if (token == TXR_CUSTOM_HEADING) return AddHeadingMark(firstArgument != 0);
  const tagTAVID* const id = ToPointer<tagTAVID>(firstArgument);
  if (!id) return;
  if (token == TXR_GROUP) {
    // Here the second argument is the number of IDs in the array. Several group tokens add up,
    // whereas a later record or level ID replaces an earlier one.
    groups_.insert(groups_.end(), id, id + static_cast<uint32_t>(secondArgument));
  } else if (!IsNone(*id)) {
    (token == TXR_RECORD_ID ? state_.id : state_.level) = *id;
  }
}

void RecordContent::AddHeadingMark(bool isBegin) {
  if (!isBegin) {
    nodes_.push_back({TXR_CUSTOM_HEADING});
    state_.headingEnded = true;
    // From here on, `hasContent` tells whether anything follows the heading.
    state_.hasContent = false;
  } else if (state_.hasContent) {
    // A begin mark is stored only if content precedes it. At the very start it would say nothing
    // new, because a heading begins there anyway.
    nodes_.push_back({.code = TF_CUSTOM_HEADING, .b = FLTHEADING_BEGIN});
    state_.headingBeginsInside = true;
  }
}

void RecordContent::AddSpan(uint32_t token, uintptr_t isBegin, uintptr_t id) {
  if (!id) return;
  if (token == TXR_FIELD && kind_ == Kind::kPopup) {
    // The first field that begins in a popup becomes the popup's field, and its own begin and end
    // tokens are left out. If F encloses G, only the two tokens of G become nodes.
    if (isBegin && !state_.popupField) state_.popupField = *ToPointer<tagTAVID>(id);
    if (state_.popupField == *ToPointer<tagTAVID>(id)) return;
  }
  nodes_.push_back({.code = token, .a = isBegin});
  SetSecondArgumentCopy<tagTAVID>(nodes_.back(), id);
}

// In the copied link structure, `data` and `content` don't contain pointers but positions in `copies_`.
void RecordContent::AddLink(uint32_t token, const tagTAVLINKA* original, uintptr_t style) {
  if (!original) {
    // A link token without a structure ends the link. A note has no such end, so an empty note
    // token is ignored.
    if (token == TXR_LINK) nodes_.push_back({token});
    return;
  }
  tagTAVLINKA link = *original;
  link.typeName[sizeof link.typeName - 1] = '\0';
  // A length without data is set to 0, so that `Copy` doesn't read from a null pointer.
  if (!link.data) link.dataLength = 0;
  if (!link.content) link.contentLength = 0;
  // Both blocks are copied before the structure, which must already contain their positions when
  // it is copied itself.
  link.data = ToPointer<void>(Copy(link.data, link.dataLength));
  link.content = ToPointer<void>(Copy(link.content, link.contentLength));
  nodes_.push_back(MakeNodeWithCopy<tagTAVLINKA>(token, ToInteger(&link)));
  if (token == TXR_LINK) SetSecondArgumentCopy<tagTAVID>(nodes_.back(), style);
}

void RecordContent::AddWaypost(uintptr_t kind, uintptr_t data) {
  if (!(kind & (kWaypostRecord | kWaypostText)))
    return nodes_.push_back({.code = TF_WAYPOST_DATA, .a = kind, .b = data});
  Node node{.code = TF_WAYPOST_DATA, .bIsCopy = data != 0, .a = kind & kWaypostKind};
  // A structure begins with its own size in bytes, and a string is measured. The string's null
  // byte isn't counted, since `Copy` adds one. For example, the kind 0x40000005 with "abc" is
  // stored as kind 5 with a copy of 3 bytes.
  if (data)
    node.b = Copy(ToPointer<char>(data),
                  kind & kWaypostRecord ? *ToPointer<uint32_t>(data) : std::strlen(ToPointer<char>(data)));
  nodes_.push_back(node);
}

void RecordContent::SetParaFormat(const tagTAVPARA& format) {
  // The check can change the format, and the original belongs to the caller, so it works on a
  // copy.
  tagTAVPARA checked = format;
  flt::FltCheckParaAttr(&checked, true);
  nodes_[state_.paragraph + kFormatPlace] = MakeNodeWithCopy<tagTAVPARA>(TXR_PARAFORMAT, ToInteger(&checked));
}

void RecordContent::AddTableToken(uint32_t token, uintptr_t firstArgument) {
  Table& table = *state_.table;
  if (token == TXR_TABLEFORMAT && firstArgument) {
    tagTAVTABLE format = *ToPointer<tagTAVTABLE>(firstArgument);
    format.columnCount = std::min<uint32_t>(format.columnCount, TAVTABLE_MAX_COLUMNS);
    // With no columns left, the mask must not announce any column data.
    if (format.columnCount == 0) format.mask &= ~TAVTABLE_COLUMNS;
    nodes_[table.node] = MakeNodeWithCopy<tagTAVTABLE>(TF_BEGIN_TABLE, ToInteger(&format));
  } else if (token == TXR_CELLFORMAT && firstArgument) {
    // The cell's attributes may have arrived before its format, so they are carried over into the
    // new node.
    nodes_[table.cell] = MakeNodeWithCopy<tagTAVCELL>(TF_BEGIN_CELL, firstArgument, nodes_[table.cell].b);
  } else if (token == TXR_CELL && firstArgument) {
    nodes_[table.cell].b = static_cast<uint32_t>(firstArgument);
    // The header flag belongs to the row, but arrives with its cells. One marked cell is enough to
    // mark the row.
    nodes_[table.row].b |= firstArgument & FLTCELL_HEADER_ROW;
    // Only the first row determines the number of columns. Three cells give 2 extra columns for
    // the two breaks; if one of them has an extra column of its own, the sum is 3.
    if (table.inFirstRow) table.extraColumns += flt::CellAttributes::Unpack(firstArgument).extraColumns;
  } else if (token == TXR_COLBRK) {
    // The node that ends a cell repeats its format and attributes, so they are available at the
    // end too.
    Node ending = nodes_[table.cell];
    ending.code = TF_COLBRK;
    nodes_.push_back(ending);
    if (table.inFirstRow) ++table.extraColumns;
    BeginCell();
  } else if (token == TXR_ROWBRK) {
    nodes_.push_back({TF_ROWBRK});
    table.inFirstRow = false;
    BeginRow();
  } else if (token == TXR_END_TABLE) {
    EndTable();
  }
}

void RecordContent::BeginParagraph() {
  state_.paragraph = nodes_.size();
  // The order must match `kFormatPlace` and `kCountsPlace`. A placeholder that is never filled in
  // stays in the list with empty arguments.
  nodes_.insert(nodes_.end(), {Node{TXR_PARA_STYLE}, Node{TXR_PARAFORMAT}, Node{TF_PARA_EXTRAINFO}});
}

void RecordContent::BeginTable() {
  // Tables don't nest: an inner begin token is ignored and its cells join the outer table. The
  // first end token then closes the table.
  if (state_.table) return;
  state_.table = Table{nodes_.size()};
  AddContent({TF_BEGIN_TABLE});
  BeginRow();
}

void RecordContent::BeginRow() {
  state_.table->row = nodes_.size();
  nodes_.push_back({TF_BEGIN_ROW});
  BeginCell();
}

void RecordContent::BeginCell() {
  state_.table->cell = nodes_.size();
  nodes_.push_back({TF_BEGIN_CELL});
  BeginParagraph();
}

void RecordContent::EndTable() {
  Node& table = nodes_[state_.table->node];
  // The column count shares the number with the flags, so it is limited to its own bits.
  table.b = kAllTableFlags | std::min<uint32_t>(state_.table->extraColumns, FLTTABLE_COLUMNS);
  // The end node is built completely before it is added, because adding it can move the list and
  // invalidate `table`. It refers to the same copy of the format as the begin node.
  const Node end{TF_END_TABLE, table.aIsCopy, false, table.a};
  nodes_.push_back(end);
  state_.table.reset();
  // Text after the table needs its own placeholders; otherwise its style would overwrite that of
  // the last cell's paragraph.
  BeginParagraph();
}

}  // namespace framework::infobase
