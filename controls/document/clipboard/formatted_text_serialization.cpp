/*
 * Converts tokens to bytes and back. Both directions run through `CodeArguments`, with the writer
 * or the reader as `Io`, so the layout of each token is defined only once. When writing, the
 * arguments start with the caller's words and their data is copied out. When reading, they start
 * as 0, are filled from the bytes, and then point to data inside the `Arguments` object, which
 * `ReadTokens` passes to the sink.
 */
#include "controls/document/clipboard/formatted_text_serialization.h"

#include <variant>

#include "controls/document/text/token_definitions.h"

namespace document {
namespace {

constexpr uint32_t kTokenCount = 253;  // code of a token whose only argument is a number that isn't used
// The length of a text is stored in 16 bits, so this is the longest piece that one token can hold.
constexpr size_t kMaxTextLength = 0xFFFF;

uintptr_t At(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}

// The two arguments of a token, and the data to which they point. The functions below either write this data,
// or read it and make the arguments point to it.
template <class Io>
class Arguments {
 public:
  Arguments(Io& io, uintptr_t a, uintptr_t b) : a(a), b(b), io_(io) {}

  template <class Stored>
  void Value() {
    io_.template Number<Stored>(a);
  }

  void Flag() {
    a = a != 0;
    Value<uint8_t>();
  }

  // When reading, `a` is 0, so `bytes_` is still empty here and is filled by the next call.
  // Afterwards, both words describe the stored copy in either direction.
  void Bytes() {
    if (a) bytes_.assign(reinterpret_cast<const char*>(a), b);
    io_.template Bytes<uint16_t>(bytes_);
    a = At(bytes_.data());
    b = bytes_.size();
  }

  template <class T>
  void Record(uintptr_t& word, T& record) {
    // When reading, the word is 0 and the record keeps the initial value that its caller gave it.
    if (word) record = *reinterpret_cast<const T*>(word);
    Code(io_, record);
    word = At(&record);
  }

  template <class Format>
  void FormatAt(uintptr_t& word) {
    Record(word, format_.template emplace<Format>(EmptyFormat<Format>()));
  }

  void Id(uintptr_t& word) { Record(word, id_); }

  void OptionalId(uintptr_t& word) {
    if (IsPresent(word)) Id(word);
  }

  void Ids() {
    if (const auto* const first = reinterpret_cast<const tagTAVID*>(a)) ids_.assign(first, first + b);
    // When reading, this replaces the 0 in `b` with the stored count, which then controls the
    // loop. `ids_` is still empty in that case and grows by one ID per round.
    io_.template Number<uint16_t>(b);
    for (size_t index = 0; index < b; ++index)
      Code(io_, index < ids_.size() ? ids_[index] : ids_.emplace_back());
    // Set only after the loop, because growing the vector may move its elements.
    a = At(ids_.data());
  }

  template <class ContentLength>
  void LinkRecord() {
    if (a) link_ = Link::FromApiStruct(*reinterpret_cast<const tagTAVLINKA*>(a));
    CodeLink<ContentLength>(io_, link_);
    a = At(&format_.template emplace<tagTAVLINKA>(link_.ToApiStruct()));
  }

  bool IsPresent(uintptr_t word) {
    // When writing, this is 1 or 0 depending on the word. When reading, the stored byte replaces
    // it, so the callers branch the same way in both directions.
    uint8_t isPresent = word != 0;
    io_.template Number<uint8_t>(isPresent);
    return isPresent;
  }

  uintptr_t a;
  uintptr_t b;

 private:
  Io& io_;
  // One member for each sort of data is enough, because no token in `CodeArguments` has two IDs or
  // two formats. A token that had two would overwrite the first.
  tagTAVID id_{};
  std::string bytes_;
  std::vector<tagTAVID> ids_;
  Link link_;
  std::variant<std::monostate, tagTAVCHARA, tagTAVPARA, tagTAVTABLE, tagTAVCELL, tagTAVXPICTURE, tagTAVLINKA>
      format_;
};

// Reads or writes the arguments of a token. Returns false if the clipboard format doesn't support the token.
template <class Io>
bool CodeArguments(uint32_t token, Arguments<Io>& words) {
  switch (token) {
    case TXR_RECORD_BREAK:
    case TXR_MARK_A:
    case TXR_TAB:
    case TXR_NEW_LINE:
    case TXR_END_PARA:
    case TXR_COLBRK:
    case TXR_ROWBRK:
    case TXR_END_TABLE:
    case TXR_PAGE_BREAK:
    case TXR_BEGIN_TABLE:
    case TXR_PARA_PROXIMITY:
    case TXR_SENT_PROXIMITY:
    case kTokenParagraphInCell:
    case kTokenLooseCell:
    case kTokenEnd:
      return true;
    case TXR_VALUE_A:
    case TXR_CELL:
    case kTokenCount:
      return words.template Value<uint32_t>(), true;
    case TXR_GENERATE:
      return words.template Value<uint16_t>(), true;
    case TXR_TEXT:
    case TXR_COMMENT:
      return words.Bytes(), true;
    case TXR_LEVEL_ID:
    case TXR_JUMPDEST:
    case TXR_BOOKMARK:
      return words.Id(words.a), true;
    case TXR_CUSTOM_HEADING:
      return words.Flag(), true;
    case TXR_GROUP:
      return words.Ids(), true;
    case TXR_FIELD:
    case TXR_HIGHLIGHTER:
      return words.Flag(), words.Id(words.b), true;
    case TXR_CHAR_STYLE:
    case TXR_PARA_STYLE:
      return words.OptionalId(words.a), true;
    case TXR_CHARFORMAT:
      return words.template FormatAt<tagTAVCHARA>(words.a), true;
    case TXR_PARAFORMAT:
      return words.template FormatAt<tagTAVPARA>(words.a), true;
    case TXR_TABLEFORMAT:
      return words.template FormatAt<tagTAVTABLE>(words.a), true;
    case TXR_CELLFORMAT:
      return words.template FormatAt<tagTAVCELL>(words.a), true;
    case TXR_LINK:
      // Without a link, only the 0 byte is stored, and a style in `b` is dropped.
      if (words.IsPresent(words.a)) words.template LinkRecord<uint32_t>(), words.OptionalId(words.b);
      return true;
    case TXR_NOTE:
      return words.template LinkRecord<uint16_t>(), true;
    case TXR_PICTURE:
      return words.Id(words.a), words.template FormatAt<tagTAVXPICTURE>(words.b), true;
    default:
      return false;
  }
}

// Tests ranges of token codes, so it depends on the numeric order of these constants.
bool BelongsInTable(uint32_t token) {
  return (token >= TXR_COLBRK && token <= TXR_END_TABLE) ||
         (token >= TXR_TABLEFORMAT && token <= TXR_CELLFORMAT);
}

}  // namespace

void WriteToken(ClipboardWriter& out, uint32_t token, uintptr_t a, uintptr_t b) {
  if (token == TXR_HARD_SPACE) return WriteToken(out, TXR_TEXT, At(&kHardSpaceCharacter), 1);
  // A text of 70000 bytes becomes one token with 65535 bytes, and the remaining 4465 are written
  // below.
  for (; token == TXR_TEXT && b > kMaxTextLength; a += kMaxTextLength, b -= kMaxTextLength)
    WriteToken(out, token, a, kMaxTextLength);
  // The code is written before it is known whether the token is supported. If it isn't, cutting
  // back to this size removes the code again.
  const size_t before = out.out.size();
  out.Number<uint16_t>(token);
  Arguments words(out, a, b);
  if (!CodeArguments(token, words)) out.out.resize(before);
}

void ReadTokens(common::Bytes bytes, TokenSink& sink) {
  ClipboardReader in(bytes);
  for (bool isInTable = false; !sink.IsRefused();) {
    uint32_t token = 0;
    in.Number<uint16_t>(token);
    if (token == kTokenEnd) return;
    // Made anew for each token, so the data behind `a` and `b` exists only until the end of this
    // round. A sink that needs it longer must copy it.
    Arguments words(in, 0, 0);
    // An unknown code can't be skipped, because the length of its arguments isn't known. A table
    // inside a table is rejected too.
    if (!CodeArguments(token, words) || (isInTable ? token == TXR_BEGIN_TABLE : BelongsInTable(token)))
      throw common::DamagedBytes();
    if (token == TXR_BEGIN_TABLE) isInTable = true;
    // A new record also ends the table, so table tokens after it need a new TXR_BEGIN_TABLE.
    if (token == TXR_END_TABLE || token == TXR_RECORD_BREAK) isInTable = false;
    sink.Send(token, words.a, words.b);
  }
}

}  // namespace document
