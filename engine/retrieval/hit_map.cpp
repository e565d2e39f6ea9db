#include "engine/retrieval/hit_map.h"

#include <algorithm>

namespace retrieval {
namespace {

class HitFinder final : public engine::ParseInfo {
 public:
  HitFinder(QueryBackend& infobase, const CHitList* terms, std::vector<uint32_t> offsets)
      : infobase_(infobase), terms_(terms), offsets_(std::move(offsets)) {}

  CHitMap Find(common::Bytes text) {
    engine::ParsedInfobase infobase = infobase_.GetParserContext();
    infobase.reportsLeftOutWords = true;
    engine::ParseSif parser(this, infobase);
    parser.newRecord();
    parser.writeRecord(text);
    parser.closeRecord();
    return std::move(found_);
  }

 private:
  using TextPosition = engine::TextPosition;

  const CHitListNode* FindNode(const STAVID* field) const {
    return terms_ ? terms_->FindNode(field) : nullptr;
  }

  void Field(const STAVID& field, uint32_t) override {
    const CHitListNode* node = FindNode(&field);
    if (node && node->isWhole && node->isTextIndexed) ++openWholeItems_;
  }
  void FieldEnd(const STAVID& field, uint32_t) override {
    const CHitListNode* node = FindNode(&field);
    if (node && node->isWhole && node->isTextIndexed && openWholeItems_ > 0) --openWholeItems_;
  }
  void Term(common::Bytes key, const TextPosition& place, uint32_t flags, const STAVID* field) override {
    CheckTerm(std::string_view(reinterpret_cast<const char*>(key.data()), key.size()), place, field,
              !(flags & engine::kLeftOutOfText));
  }
  void Long(int32_t value, const TextPosition& place, uint32_t, const STAVID& field) override {
    CheckTerm(value, place, &field);
  }
  void Double(double value, const TextPosition& place, uint32_t, const STAVID& field) override {
    CheckTerm(value, place, &field);
  }
  void User(common::Bytes value, const TextPosition& place, uint32_t, const STAVID& field) override {
    CheckTerm(value, place, &field);
  }

  // `isIndexed` is false for words that can be hits only because of their position, or because they are in an
  // item in which all text is a hit.
  void CheckTerm(const TermKey& key, const TextPosition& place, const STAVID* field, bool isIndexed = true) {
    const CHitListNode* node = FindNode(field);
    if (field && !node) return;
    const bool isWhole = field ? node->isWhole : openWholeItems_ > 0;
    if (IsAtOffset(place.word)) {
      Add(place, true);
    } else if (isIndexed && node && !node->isWhole && node->IsMatch(key)) {
      Add(place, false);
    } else if (isWhole) {
      Add(place, true);
    }
  }
  bool IsAtOffset(uint32_t word) {
    while (next_ < offsets_.size() && offsets_[next_] < word) ++next_;
    if (next_ == offsets_.size() || offsets_[next_] != word) return false;
    ++next_;
    return true;
  }
  void Add(const TextPosition& place, bool isMerged) {
    if (place.characterCount == 0) return;  // the marks where a field begins or ends have no text
    found_.AddHit({{place.character, place.character + place.characterCount},
                   place.word,
                   std::max(place.wordCount, 1u)},
                  isMerged);
  }

  QueryBackend& infobase_;
  const CHitList* terms_;
  const std::vector<uint32_t> offsets_;
  size_t next_ = 0;
  uint32_t openWholeItems_ = 0;  // number of open fields in which all text is a hit
  CHitMap found_;
};

// Collects the positions of all words, and where paragraphs begin and end.
class WordPositions final : public engine::ParseInfo {
 public:
  struct Paragraph {
    size_t first;      // index of the first word in `words`
    uint32_t textEnd;  // position after the last character of the text
  };

  WordPositions(QueryBackend& searched, common::Bytes text) {
    engine::ParsedInfobase infobase = searched.GetParserContext();
    infobase.reportsLeftOutWords = true;
    engine::ParseSif parser(this, infobase);
    parser.newRecord();
    parser.writeRecord(text);
    uint32_t characters = 0;
    parser.closeRecord(&characters);
    paragraphs.back().textEnd = characters;
  }

  std::vector<TextSpan> words;
  std::vector<Paragraph> paragraphs{{0, 0}};

 private:
  void Term(common::Bytes, const engine::TextPosition& place, uint32_t, const STAVID* field) override {
    // Count each word only once, although it is also reported for the fields that contain it, and its parts
    // are reported separately.
    if (field || place.word == lastWord_) return;
    lastWord_ = place.word;
    words.push_back({place.character, place.character + place.characterCount});
  }
  void Break(uint32_t, uint32_t character) override {
    paragraphs.back().textEnd = character - std::min(character, 1u);  // without the break itself
    paragraphs.push_back({words.size(), 0});
  }

  uint32_t lastWord_ = 0;
};

}  // namespace

void CHitMap::AddHit(const Hit& hit, bool isMerged) {
  const auto extend = [](Hit& to, const Hit& by) {
    to.end = std::max(to.end, by.end);
    to.wordCount = std::max(to.firstWord + to.wordCount, by.firstWord + by.wordCount) - to.firstWord;
  };
  // Hits are reported almost in the order of the text, so search for the right position from the end. One
  // exception is the value of a field, which is reported after the words that it consists of.
  auto next = hits_.end();
  while (next != hits_.begin() && std::prev(next)->start > hit.start) --next;
  auto at = next;
  if (next == hits_.begin()) {
    at = hits_.insert(next, hit);
  } else {
    at = std::prev(next);
    const bool isBehind = hit.start > at->end;
    if (isBehind && !(isMerged && hit.firstWord <= at->firstWord + at->wordCount)) {
      at = hits_.insert(next, hit);
    } else {
      extend(*at, hit);
    }
  }
  auto behind = at + 1;
  for (; behind != hits_.end() && behind->start <= at->end; ++behind) extend(*at, *behind);
  hits_.erase(at + 1, behind);
}

CHitMap FindHits(QueryBackend& infobase, common::Bytes text, const CHitList* terms,
                 std::vector<uint32_t> hitOffsets) {
  return text.empty() ? CHitMap() : HitFinder(infobase, terms, std::move(hitOffsets)).Find(text);
}

std::vector<TextSpan> FindKeyWordsInContext(QueryBackend& infobase, common::Bytes text, const CHitMap& hits,
                                            uint32_t contextWords) {
  std::vector<TextSpan> found;
  if (hits.GetHits().empty()) return found;
  const WordPositions places(infobase, text);
  const auto& words = places.words;
  size_t paragraph = 0;
  size_t behind = 0;  // first word after the last span in `found`
  for (const CHitMap::Hit& hit : hits.GetHits()) {
    const size_t word = std::partition_point(words.begin(), words.end(),
                                             [&](const auto& word) { return word.end <= hit.start; }) -
                        words.begin();
    if (word == words.size()) break;
    while (paragraph + 1 < places.paragraphs.size() && places.paragraphs[paragraph + 1].first <= word)
      ++paragraph;
    const bool isLast = paragraph + 1 == places.paragraphs.size();
    const size_t from = places.paragraphs[paragraph].first;
    const size_t to = isLast ? words.size() : places.paragraphs[paragraph + 1].first;

    const size_t first = word - std::min<size_t>(word - from, contextWords);
    size_t last = word;  // last word of the hit
    while (last + 1 < to && words[last + 1].start < hit.end) ++last;
    last += std::min<size_t>(to - 1 - last, contextWords);

    const uint32_t end =
        last + 1 == to ? std::max(places.paragraphs[paragraph].textEnd, words[last].end) : words[last].end;
    if (!found.empty() && first < behind) {
      found.back().end = end;
    } else {
      found.push_back({words[first].start, end});
    }
    behind = last + 1;
  }
  return found;
}

}  // namespace retrieval
