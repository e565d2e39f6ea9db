#include "engine/text/word_and_value_parser.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <map>
#include <utility>
#include <vector>

#include "common/record_text_iterator.h"
#include "common/unique_id_compression.h"
#include "engine/text/field_values.h"
#include "engine/text/word_splitting_at_punctuation.h"

namespace engine {
namespace {

constexpr size_t kWindow = 4096;  // bytes passed to the language module at a time; longer words are split
constexpr uint32_t kWordsOfBlock = 63;  // gap in word numbers between a popup and the text around it
constexpr uint16_t kHeadingOptions = kIndexValue | kIndexInOuterField;

enum : uint8_t { kLinkEnds = 0, kLinkBegins = 1, kOffsetFromBaseline = 5 };  // kinds of codes in record text

bool IsPopup(common::Bytes link) {
  constexpr uint8_t kPopupType[] = {0x81, 6};
  STAVID style;
  return common::Srv_DecompressID(link, style) &&
         std::ranges::equal(link.first(std::min<size_t>(link.size(), 2)), kPopupType);
}

bool IsRaised(common::Bytes offset) {
  return offset.size() == 2 && offset[1] & 0x80;
}

std::string GetFieldTag(const STAVID& id, char end) {
  char tag[40];
  snprintf(tag, sizeof(tag), "%X.%X.%X.%X%c", id.serial, id.second, id.replicaLow, id.replicaHigh, end);
  return tag;
}

}  // namespace

class ParseSif::Walk {
 public:
  Walk(ParseInfo* listener, const ParsedInfobase& infobase);

  void Begin(const STAVID& level);
  void Write(common::Bytes text);
  uint32_t Close(uint32_t* characters);

 private:
  struct KnownField {
    std::optional<FieldDefinition> definition;
    uint32_t lastBegin = 0, lastEnd = 0;  // word numbers where it last began and ended in this record, or 0
  };
  struct OpenField {
    STAVID id;
    FieldDefinition definition;
    KnownField* known;  // null for the heading
    uint32_t termFlags = 0;
    bool hasWord = false;
    uint32_t beginWord = 0, beginCharacter = 0;
    uint32_t valueWord = 0, valueCharacter = 0;  // where `phrase` begins
    std::string phrase;
    std::unique_ptr<FieldValues> values;  // for types other than text

    bool IsText() const { return definition.type == kTextType; }
    bool Has(IndexOption option) const { return definition.options & option; }
  };
  // Text in `text_` that belongs to a link or is superscript. It may be a reference mark, such as the number
  // of a footnote.
  struct EmbeddedText {
    uint8_t code;       // the code that marks its beginning and end
    size_t begin, end;  // positions in `text_`; `end` is npos until it is known
    bool isPopup;
  };
  enum class Key : uint8_t { kNone, kPlain, kWithCase };
  struct ParsedText {
    uint32_t consumed = 0, words = 0;
  };

  void HandleItem(const common::SifItem& item);
  void HandleIds(const common::SifItem& item);
  void Append(common::Bytes text);
  void Flush(bool complete);
  template <class Use>
  ParsedText ForEachWord(std::string_view text, uint32_t flags, Use use);
  void HandleWord(std::string_view word, const TextPosition& place, size_t end, bool isStopWord);
  void ReportWordWithParts(std::string_view word, const TextPosition& place, size_t end, bool isStopWord);
  void ReportParts(const TextPosition& whole, size_t start, size_t end);
  void ReportWordsNextToMarks(const TextPosition& whole, size_t start, size_t end);
  void ReportInAllFields(std::string_view word, const TextPosition& place, bool isStopWord);
  void ReportWord(std::string_view word, const TextPosition& place, bool withCase, uint32_t flags,
                  const STAVID* field);
  void CopyToValues(size_t end, uint32_t word);

  void BeginEmbeddedText(uint8_t code, bool isPopup);
  void EndEmbeddedText(uint8_t code);
  bool IsReferenceMark(const EmbeddedText& embedded, size_t start, size_t end) const;

  void ToggleHeading();
  void BeginField(const STAVID& id, FieldDefinition definition, KnownField* known);
  void EndField(const STAVID& id);
  void EndValue(OpenField& field);
  void RestartValue(OpenField& field);
  void EndText();
  void ReportTag(std::string_view text, uint32_t word, uint32_t character, uint32_t* last);
  KnownField& FindField(const STAVID& id);

  ParseInfo* const listener_;
  const ParsedInfobase infobase_;
  const WordRule rule_;
  FieldDefinition textField_{kTextType, kIndexWords | kIndexInOuterField};
  std::map<STAVID, KnownField> known_;
  std::vector<uint32_t*> changedTags_;  // values in `known_` that must be reset for the next record

  STAVID level_{};
  std::vector<uint8_t> incompleteItem_;            // beginning of a code that continues in the next piece
  std::string text_;                               // text that has not been split into words yet
  size_t passedLength_ = 0;                        // bytes of `text_` that were passed to typed fields
  std::vector<EmbeddedText> embeddedTexts_;        // in the order of the text, never nested
  uint32_t word_ = 1, character_ = 0;              // position where `text_` begins
  uint32_t lastParagraph_ = 1, lastSentence_ = 1;  // word numbers where a paragraph and a sentence last
                                                   // ended; 1 for none, because nothing can end before the
                                                   // first word
  std::vector<OpenField> open_;                    // open fields, the innermost last
  // Number of open fields, including the built-in text field, for which the positions of stop words aren't
  // stored.
  uint32_t fieldsWithoutStopWords_ = 0;
  uint32_t fieldsLeftOutOfText_ = 0;  // number of open fields whose words aren't indexed as ordinary text
  uint8_t key_[kMaxKey];
  size_t keyLength_ = 0;
  Key reportedKey_ = Key::kNone;  // which form of the current word's key was reported last
};

ParseSif::Walk::Walk(ParseInfo* listener, const ParsedInfobase& infobase)
    : listener_(listener), infobase_(infobase), rule_(infobase.language->GetWordRule()) {
  if (const auto found = infobase.fields->FindField(infobase.textField)) textField_ = *found;
  text_.reserve(kWindow);
}

void ParseSif::Walk::Begin(const STAVID& level) {
  level_ = level;
  incompleteItem_.clear();
  text_.clear();
  embeddedTexts_.clear();
  open_.clear();
  word_ = lastParagraph_ = lastSentence_ = 1;
  character_ = 0;
  fieldsWithoutStopWords_ = textField_.options & kIndexNoStopWords ? 1 : 0;
  fieldsLeftOutOfText_ = 0;
  for (uint32_t* last : changedTags_) *last = 0;
  changedTags_.clear();
  listener_->Reset(level);
  listener_->Field(infobase_.textField, 1);
}

void ParseSif::Walk::Write(common::Bytes text) {
  common::SifItem item;
  for (; !incompleteItem_.empty() && !text.empty(); text = text.subspan(1)) {
    incompleteItem_.push_back(text[0]);
    if (!common::RecordTextIterator(incompleteItem_).Next(item)) continue;
    if (!listener_->IsFinished()) HandleItem(item);
    incompleteItem_.clear();
  }
  common::RecordTextIterator walk(text);
  while (!listener_->IsFinished() && walk.Next(item)) HandleItem(item);
  if (!listener_->IsFinished())
    incompleteItem_.insert(incompleteItem_.end(), walk.Remaining().begin(), walk.Remaining().end());
}

uint32_t ParseSif::Walk::Close(uint32_t* characters) {
  if (!listener_->IsFinished()) {
    Flush(true);
    while (!open_.empty()) {
      const STAVID id = open_.back().id;
      const bool isHeading = !open_.back().known;
      EndField(id);
      if (!isHeading) listener_->FieldEnd(id, word_);
    }
    listener_->FieldEnd(infobase_.textField, word_);
  }
  if (characters) *characters = character_;
  return word_;
}

void ParseSif::Walk::HandleItem(const common::SifItem& item) {
  static constexpr uint8_t kBlank = ' ';
  if (item.code == common::kSifText) return Append(item.content);
  if (item.code <= common::kSifHardSpace || item.code == common::kSifBlock) Append({&kBlank, 1});
  switch (item.code) {
    case common::kSifEndParagraph:
    case common::kSifNewLine:
      EndText();
      listener_->Break(word_, character_);
      break;
    case common::kSifHeading:
      ToggleHeading();
      break;
    case common::kSifParagraphProximity:
      EndText();
      ReportTag("pp", word_, character_, &lastParagraph_);
      break;
    case common::kSifSentenceProximity:
      EndText();
      ReportTag("sp", word_, character_, &lastSentence_);
      break;
    case common::kSifField:
    case common::kSifGroups:
      HandleIds(item);
      break;
    case common::kSifLink:
      if (item.kind == kLinkEnds) EndEmbeddedText(item.code);
      if (item.kind == kLinkBegins) BeginEmbeddedText(item.code, IsPopup(item.content));
      break;
    case common::kSifCharacter:
      if (item.kind != kOffsetFromBaseline) break;
      EndEmbeddedText(item.code);
      if (IsRaised(item.content)) BeginEmbeddedText(item.code, false);
      break;
    case common::kSifBlock:
      EndText();
      listener_->Break(word_, character_);
      if (item.kind == 0) {
        ReportTag("pp", word_, character_, &lastParagraph_);
        ReportTag("sp", word_, character_, &lastSentence_);
      }
      word_ += kWordsOfBlock;
      for (OpenField& field : open_)
        if (field.phrase.empty()) RestartValue(field);
      break;
  }
}

void ParseSif::Walk::HandleIds(const common::SifItem& item) {
  const bool begins = item.kind % 2 == 0;
  const bool holdsText = item.code == common::kSifField && item.kind < 4;
  STAVID id;
  for (common::Bytes ids = item.content; !ids.empty() && common::Srv_DecompressID(ids, id);) {
    if (begins) {
      KnownField& known = FindField(id);
      if (!known.definition) {
        if (holdsText && infobase_.deletedFieldsDivideWords) Flush(true);
        continue;
      }
      if (holdsText) {
        BeginField(id, *known.definition, &known);
      } else {
        Flush(false);  // a word can continue after the code for a bookmark, destination or group
      }
      listener_->Field(id, word_);
    } else {
      EndField(id);
      listener_->FieldEnd(id, word_);
    }
  }
}

// ---- Words ----

void ParseSif::Walk::Append(common::Bytes text) {
  while (!text.empty()) {
    const size_t count = std::min(text.size(), kWindow - text_.size());
    text_.append(reinterpret_cast<const char*>(text.data()), count);
    text = text.subspan(count);
    if (text_.size() < kWindow) return;
    Flush(false);
    if (text_.size() == kWindow) Flush(true);  // the word is longer than the buffer
    if (listener_->IsFinished()) return;
  }
}

// Reports the words in `text_`. Unless `complete` is set, the last word is kept, because it may continue in
// the next piece.
void ParseSif::Walk::Flush(bool complete) {
  if (text_.empty()) return;
  passedLength_ = 0;
  const ParsedText parsed = ForEachWord(
      text_, complete ? NL_COMPLETE : 0,
      [this](std::string_view word, uint32_t start, uint32_t length, uint32_t number, uint32_t span,
             bool isStopWord) {
        HandleWord(word, {word_ + number, span, character_ + start, length}, start + length, isStopWord);
      });
  CopyToValues(parsed.consumed, word_ + parsed.words);
  text_.erase(0, parsed.consumed);
  character_ += parsed.consumed;
  word_ += parsed.words;
  std::erase_if(embeddedTexts_,
                [&](const EmbeddedText& embedded) { return embedded.end <= parsed.consumed; });
  for (EmbeddedText& embedded : embeddedTexts_) {
    embedded.begin -= std::min<size_t>(embedded.begin, parsed.consumed);
    if (embedded.end != std::string::npos) embedded.end -= parsed.consumed;
  }
}

// Calls `use` for each word, with its position in the text.
template <class Use>
ParseSif::Walk::ParsedText ParseSif::Walk::ForEachWord(std::string_view text, uint32_t flags, Use use) {
  struct Context {
    Use& use;
    std::exception_ptr thrown;  // exceptions must not pass through the module
  } context{use, {}};
  auto takeWord = [](void* data, const char* word, uint32_t length, uint32_t start, uint32_t sourceLength,
                     uint32_t number, uint32_t span, uint32_t wordFlags) -> int32_t {
    auto& [take, thrown] = *static_cast<Context*>(data);
    try {
      take({word, std::min<size_t>(length, kMaxIndexedWord)}, start, sourceLength, number, span,
           wordFlags & NL_STOPWORD);
      return 0;
    } catch (...) {
      thrown = std::current_exception();
      return 1;
    }
  };
  ParsedText parsed;
  infobase_.language->ParseText(takeWord, &context, text,
                                flags | (fieldsWithoutStopWords_ > 0 ? NL_STOPWORDS : 0), &parsed.consumed,
                                &parsed.words);
  if (context.thrown) std::rethrow_exception(context.thrown);
  return parsed;
}

// Reports a word and adds it to the values of open fields. `end` is the end of the word in `text_`.
void ParseSif::Walk::HandleWord(std::string_view word, const TextPosition& place, size_t end,
                                bool isStopWord) {
  for (size_t i = open_.size(); i-- > 0;) {
    OpenField& field = open_[i];
    if (!field.hasWord && field.Has(kIndexTags))
      ReportTag(GetFieldBeginTag(field.id), field.beginWord, field.beginCharacter, &field.known->lastBegin);
    field.hasWord = true;
    if (field.IsText() && field.Has(kIndexValue)) {
      field.phrase.append(word, 0, kMaxIndexedPhrase - field.phrase.size());
      if (field.phrase.size() < kMaxIndexedPhrase) field.phrase += ' ';
    }
    if (!field.Has(kIndexInOuterField)) break;
  }
  ReportWordWithParts(word, place, end, isStopWord);
  if (!embeddedTexts_.empty()) ReportWordsNextToMarks(place, end - place.characterCount, end);
  CopyToValues(end, place.word);
}

// Reports a word for all fields that contain it, including the built-in text field. This function is called
// for every word. If it weren't inlined, parsing would take 5% longer.
[[gnu::always_inline]] inline void ParseSif::Walk::ReportInAllFields(std::string_view word,
                                                                     const TextPosition& place,
                                                                     bool isStopWord) {
  reportedKey_ = Key::kNone;
  for (size_t i = open_.size(); i-- > 0;) {
    const OpenField& field = open_[i];
    if (field.IsText() && field.Has(kIndexWords)) {
      const bool keepsNoPlace = isStopWord && field.Has(kIndexNoStopWords);
      ReportWord(word, place, field.Has(kIndexCaseSensitive),
                 keepsNoPlace ? field.termFlags & ~kHasPosition : field.termFlags, &field.id);
    }
    if (!field.Has(kIndexInOuterField)) break;
  }
  uint32_t flags = 0;
  if (fieldsLeftOutOfText_ > 0) {
    if (!infobase_.reportsLeftOutWords) return;
    flags = kLeftOutOfText;
  } else if (textField_.options & kIndexPositions &&
             !(isStopWord && textField_.options & kIndexNoStopWords)) {
    flags = kHasPosition;
  }
  ReportWord(word, place, false, flags, nullptr);
}

void ParseSif::Walk::ReportWord(std::string_view word, const TextPosition& place, bool withCase,
                                uint32_t flags, const STAVID* field) {
  const Key key = withCase ? Key::kWithCase : Key::kPlain;
  if (reportedKey_ == key) {
    flags |= kSameKey;
  } else {
    keyLength_ = infobase_.language->MakeSortKey(word, withCase, key_);
    reportedKey_ = key;
  }
  listener_->Term({key_, keyLength_}, place, flags, field);
}

// Reports a word and its parts in all fields that contain it. The parts have the position of the whole word,
// so that the following words have the same numbers as without them.
inline void ParseSif::Walk::ReportWordWithParts(std::string_view word, const TextPosition& place, size_t end,
                                                bool isStopWord) {
  ReportInAllFields(word, place, isStopWord);
  const size_t start = end - place.characterCount;
  if (rule_ != WordRule::kOlder && IsJoined(std::string_view(text_).substr(start, end - start)))
    ReportParts(place, start, end);
}

[[gnu::noinline]] void ParseSif::Walk::ReportParts(const TextPosition& whole, size_t start, size_t end) {
  const std::string_view text = std::string_view(text_).substr(start, end - start);
  for (const TextRange& part : FindWordParts(text, rule_)) {
    ForEachWord(
        text.substr(part.start, part.length), NL_COMPLETE,
        [&](std::string_view word, uint32_t at, uint32_t length, uint32_t, uint32_t, bool isStopWord) {
          const auto character = static_cast<uint32_t>(character_ + start + part.start + at);
          ReportInAllFields(word, {whole.word, whole.wordCount, character, length}, isStopWord);
        });
  }
}

// Passes the text up to `end` to typed fields, which search for values themselves. `word` is the number of
// the word at the end of this text, or of the next word if the text doesn't end with a word.
void ParseSif::Walk::CopyToValues(size_t end, uint32_t word) {
  if (open_.empty() || end <= passedLength_) return;
  for (size_t i = open_.size(); i-- > 0;) {
    if (open_[i].values)
      open_[i].values->Append(std::string_view(text_).substr(passedLength_, end - passedLength_), word,
                              character_ + static_cast<uint32_t>(passedLength_));
    if (!open_[i].Has(kIndexInOuterField)) break;
  }
  passedLength_ = end;
}

// ---- Reference marks ----

// There is no blank between a word and the number of its footnote, and there may be none between the number
// of a sentence and its first word. For example, "tree" with the footnote 1 becomes the word "tree1". To make
// "tree" searchable, the text before and after such a reference mark is also reported as a word. It has the
// same position as the whole word, so that all other words have the same numbers as in indexes without these
// additional words.
[[gnu::noinline]] void ParseSif::Walk::ReportWordsNextToMarks(const TextPosition& whole, size_t start,
                                                              size_t end) {
  size_t from = start;
  const auto take = [&](size_t to) {
    if (to <= from || to - from == end - start) return;
    ForEachWord(
        std::string_view(text_).substr(from, to - from), NL_COMPLETE,
        [&](std::string_view word, uint32_t at, uint32_t length, uint32_t, uint32_t, bool isStopWord) {
          const auto character = static_cast<uint32_t>(character_ + from + at);
          ReportWordWithParts(word, {whole.word, whole.wordCount, character, length}, from + at + length,
                              isStopWord);
        });
  };
  auto embedded =
      std::ranges::partition_point(embeddedTexts_, [&](const EmbeddedText& one) { return one.end <= start; });
  for (; embedded != embeddedTexts_.end() && embedded->begin < end; ++embedded) {
    if (!IsReferenceMark(*embedded, start, end)) continue;
    take(embedded->begin);
    from = std::min(embedded->end, end);
  }
  take(end);
}

// Reports whether a link or superscript text inside a word is a reference mark. This is true for popup links
// and for numbers.
bool ParseSif::Walk::IsReferenceMark(const EmbeddedText& embedded, size_t start, size_t end) const {
  start = std::max(start, embedded.begin);
  const auto text = std::string_view(text_).substr(start, std::min(end, embedded.end) - start);
  return embedded.isPopup || text.find_first_not_of("0123456789") == text.npos;
}

void ParseSif::Walk::BeginEmbeddedText(uint8_t code, bool isPopup) {
  EndEmbeddedText(code);
  if (embeddedTexts_.empty() || embeddedTexts_.back().end != std::string::npos)
    return embeddedTexts_.push_back({code, text_.size(), std::string::npos, isPopup});
  if (embeddedTexts_.back().begin == text_.size()) embeddedTexts_.back().isPopup |= isPopup;
}

void ParseSif::Walk::EndEmbeddedText(uint8_t code) {
  if (embeddedTexts_.empty() || embeddedTexts_.back().end != std::string::npos ||
      embeddedTexts_.back().code != code)
    return;
  embeddedTexts_.back().end = text_.size();
  if (embeddedTexts_.back().begin == text_.size()) embeddedTexts_.pop_back();
}

// ---- Fields ----

ParseSif::Walk::KnownField& ParseSif::Walk::FindField(const STAVID& id) {
  const auto [place, isNew] = known_.try_emplace(id);
  if (isNew) place->second.definition = infobase_.fields->FindField(id);
  return place->second;
}

void ParseSif::Walk::ToggleHeading() {
  if (!infobase_.hasHeadings || IsNone(level_)) return;
  const bool isOpen =
      std::any_of(open_.begin(), open_.end(), [](const OpenField& field) { return !field.known; });
  if (isOpen) {
    EndField(level_);
  } else {
    BeginField(level_, {kTextType, kHeadingOptions}, nullptr);
  }
}

void ParseSif::Walk::BeginField(const STAVID& id, FieldDefinition definition, KnownField* known) {
  Flush(true);
  OpenField& field = open_.emplace_back(OpenField{.id = id, .definition = definition, .known = known});
  // Determine what the index stores for each term. If tags mark where the field begins and ends, the index
  // stores only how many records contain the term.
  if (field.Has(kIndexTags)) {
    field.termFlags = kFieldHasTags;
  } else if (field.Has(kIndexPositions)) {
    field.termFlags = kHasPosition;
  }
  field.beginWord = word_;
  field.beginCharacter = character_;
  RestartValue(field);
  if (!field.IsText() && field.Has(kIndexValue))
    field.values =
        std::make_unique<FieldValues>(*infobase_.language, listener_, id, definition, field.termFlags);
  if (field.Has(kIndexNoStopWords)) ++fieldsWithoutStopWords_;
  if (field.Has(kIndexLeftOutOfText)) ++fieldsLeftOutOfText_;
}

void ParseSif::Walk::EndField(const STAVID& id) {
  Flush(true);
  const auto found =
      std::find_if(open_.rbegin(), open_.rend(), [&id](const OpenField& field) { return field.id == id; });
  if (found == open_.rend()) return;
  EndValue(*found);
  if (found->Has(kIndexTags) && found->hasWord)
    ReportTag(GetFieldEndTag(id), word_, character_, &found->known->lastEnd);
  if (found->Has(kIndexNoStopWords)) --fieldsWithoutStopWords_;
  if (found->Has(kIndexLeftOutOfText)) --fieldsLeftOutOfText_;
  open_.erase(std::next(found).base());
}

void ParseSif::Walk::EndValue(OpenField& field) {
  if (field.values) return field.values->FinishField(word_);
  if (field.phrase.empty()) return;
  if (field.phrase.back() == ' ') field.phrase.pop_back();
  uint8_t key[kMaxKey];
  const size_t length = infobase_.language->MakeSortKey(field.phrase, field.Has(kIndexCaseSensitive), key);
  const TextPosition place{field.valueWord, word_ - field.valueWord, field.valueCharacter,
                           character_ - field.valueCharacter};
  listener_->Term({key, length}, place, field.termFlags, &field.id);
  RestartValue(field);
}

void ParseSif::Walk::RestartValue(OpenField& field) {
  field.phrase.clear();
  field.valueWord = word_;
  field.valueCharacter = character_;
}

// Ends the values of all open fields except for the heading. Called at line breaks, at the end of paragraphs
// and sentences, and at the beginning and end of blocks.
void ParseSif::Walk::EndText() {
  Flush(true);
  for (size_t i = open_.size(); i-- > 0;)
    if (open_[i].known) EndValue(open_[i]);
}

// Reports a tag, which marks where a field, paragraph or sentence begins or ends. Tags are terms of the
// built-in tag field. Each tag is reported only once for each word. `last` contains the number of the last
// word for which this tag was reported, and is updated.
void ParseSif::Walk::ReportTag(std::string_view text, uint32_t word, uint32_t character, uint32_t* last) {
  if (IsNone(infobase_.tagField) || word <= *last) return;
  if (*last == 0) changedTags_.push_back(last);
  *last = word;
  reportedKey_ = Key::kNone;
  listener_->Term({reinterpret_cast<const uint8_t*>(text.data()), text.size()}, {word, 1, character, 0},
                  kHasPosition, &infobase_.tagField);
}

// ---- Public functions ----

ParseSif::ParseSif(ParseInfo* listener, const ParsedInfobase& infobase)
    : walk_(std::make_unique<Walk>(listener, infobase)) {}
ParseSif::~ParseSif() = default;

void ParseSif::newRecord(const STAVID& level) {
  walk_->Begin(level);
}
void ParseSif::writeRecord(common::Bytes text) {
  walk_->Write(text);
}
uint32_t ParseSif::closeRecord(uint32_t* characters) {
  return walk_->Close(characters);
}

std::string ParseSif::GetFieldBeginTag(const STAVID& field) {
  return GetFieldTag(field, 'b');
}
std::string ParseSif::GetFieldEndTag(const STAVID& field) {
  return GetFieldTag(field, 'e');
}

}  // namespace engine
