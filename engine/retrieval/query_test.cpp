// Compares the results of all operators with those of a simple search through lists of words.
#include <gmock/gmock.h>

#include <cmath>
#include <random>
#include <set>

#include "engine/retrieval/query_tree.h"
#include "engine/retrieval/test_infobase.h"
#include "engine/storage/record_sets/test_sets.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace retrieval {
namespace {

using Positions = std::set<uint32_t>;
using Records = std::set<size_t>;

// The order and spelling carry meaning. The words ascend if case is ignored, which the range
// comparisons in MakeLeaf rely on. Their first two letters and their last two letters are all
// different, so "ca*" and "?at" can match nothing but "cat". A new word must keep all of this.
constexpr const char* kWords[] = {"cat", "dog", "emu", "Fox", "gnu", "hen"};
// The first four ids must stay consecutive and in the order of Word::field, because GetText
// computes them as 10 plus the index.
constexpr STAVID kWithPositions{10}, kWithoutPositions{11}, kWithTags{12}, kRed{13};
constexpr int kFieldWithTags = 2;  // index in Word::field
constexpr STAVID kCount{20}, kPrice{21}, kDay{22};

// Items that a record may contain.
constexpr struct {
  // The keyword is the operator that finds the item in a query. "Ga" is the name of both a group
  // and a bookmark, so a lookup has to consider the class as well as the name.
  const char *keyword, *name;
  uint16_t itemClass;
} kItems[] = {{"group", "Ga", engine::kGroupClass},
              {"group", "Gb", engine::kGroupClass},
              {"bookmark", "Ga", engine::kBookmarkClass},
              {"destination", "Da", engine::kDestinationClass}};
// Item n of kItems has the id 30 + n, so the destination "Da" is 33. Fill and GetText both count
// from here and must agree.
constexpr uint32_t kFirstItem = 30;

// Typed fields, each with a function that converts the numbers 0 to 26 to values in the same order.
constexpr struct {
  const char* name;
  STAVID id;
  uint16_t type;
  // Ascending numbers must give ascending values, because MakeBounds compares the numbers while
  // the query compares the written values. Count runs from -5 to 21 and Price from -1.25 to 5.25,
  // so both include negative values.
  std::string (*write)(int);
} kTyped[] = {
    {"Count", kCount, engine::kLongType, [](int n) { return std::to_string(n - 5); }},
    {"Price", kPrice, engine::kDoubleType, [](int n) { return std::to_string((n - 5) * 0.25); }},
    {"Day", kDay, engine::kDateType,
     [](int n) {
       // Month, day and year: 14 becomes 2/3/1991. The day changes fastest, then the month, then
       // the year, which keeps the dates in order. Month and day have a single digit, and
       // MakeValue needs this to find the day at index 2.
       return std::to_string(n / 3 % 3 + 1) + '/' + std::to_string(n % 3 + 1) + '/' +
              std::to_string(1990 + n / 9);
     }},
};

// One word of a record's text, with everything the simple search needs to know about its place.
// Its index in Record::words serves as its position.
struct Word {
  std::string text;
  uint32_t paragraph, sentence;
  // The numbers come from one counter per record that all four fields share. Two words are in the
  // same occurrence of a field if their numbers for that field are equal and not 0.
  uint32_t field[4];  // which occurrence of each field and of the highlighter contains the word; 0 for none
};
// The plain form of a record. The simple search reads these members, whereas the infobase gets the
// string from GetText, so both must describe the same content.
struct Record {
  std::vector<Word> words;
  int level = 0;  // 1: chapter, 2: section
  std::string heading;
  // Indexes in kItems. As this is a set, a record contains an item at most once.
  std::set<size_t> items;
  // The numbers given to kTyped[i].write, not the written values. A field can have several values
  // in a record, including equal ones, or none.
  std::vector<int> values[std::size(kTyped)];

  // Returns the text of the record, with tags where paragraphs, sentences and fields begin or end.
  std::string GetText() const {
    // The heading comes first. Its words, "ta" and "tb", aren't in kWords, so they can't match any
    // of the random words.
    std::string text = level ? heading + ' ' : "";
    // Starts with the same paragraph and sentence numbers as Fill, so that a break precedes the
    // first word only if Fill advanced a number for it.
    Word before{"", 1, 1, {}};
    // Writes the tags between two words, field by field. Fields change independently, so their
    // tags can overlap instead of being nested. If "cat" is in field 0, "dog" in 0 and 1, and
    // "emu" in 1, field 0 begins before "cat", field 1 begins before "dog", and field 0 ends
    // before "emu" while field 1 is still open.
    const auto turn = [&](const Word& word) {
      for (int i = 0; i < 4; ++i) {
        const STAVID field{10u + i};
        if (before.field[i] == word.field[i]) continue;
        if (before.field[i]) text += MemoryInfobase::MakeEndTag(field);
        if (word.field[i]) text += MemoryInfobase::MakeBeginTag(field);
      }
    };
    for (const Word& word : words) {
      // One break is enough for any change, because Fill advances each number by at most one per
      // word. The two numbers are independent: a sentence can continue after a new paragraph, and
      // MakeProximity treats it so.
      if (word.paragraph != before.paragraph) text += '\x09';
      if (word.sentence != before.sentence) text += '\x0A';
      turn(word);
      text += word.text + ' ';
      before = word;
    }
    // An imaginary last word that is in no field closes all fields that are still open, before
    // items and values follow.
    turn({"", before.paragraph, before.sentence, {}});
    const auto in = [&](const STAVID& item, const std::string& content) {
      text += MemoryInfobase::MakeBeginTag(item) + content + MemoryInfobase::MakeEndTag(item) + ' ';
    };
    // Items have no content, so they add no words that a query could find.
    for (const size_t item : items) in({kFirstItem + static_cast<uint32_t>(item)}, "");
    for (size_t i = 0; i < std::size(kTyped); ++i)
      for (const int value : values[i]) in(kTyped[i].id, kTyped[i].write(value));
    return text;
  }
};

// A query, and a simple function that finds the same records.
struct Query {
  // The query in the syntax that CreateQueryTree reads.
  std::string text;
  // An operator that encloses this query calls the function and passes its own field on. Most of
  // these functions read the fixture's records when they are called, so they are valid only until
  // Fill runs again.
  std::function<Records(int field)> find;  // `field` is an index in Word::field, or -1 for the whole text
};

// Holds the same random records twice: in an infobase and as plain structures. Fill creates both
// and must run first. The Make functions then return a query's text together with a function that
// computes the expected records as indexes. Search runs the text against the infobase, and SetOf
// turns the indexes into positions so that the two results can be compared.
class QueryTest : public platform::TestFolder {
 protected:
  // Replaces the records of the previous round and adds matching ones to the infobase, which
  // should be new. The items are defined before the records that refer to them.
  void Fill(std::mt19937& random, MemoryInfobase& infobase) {
    // These options must not affect the results, because each word has only one spelling, and none is a stop
    // word.
    constexpr uint16_t kAny = engine::kIndexCaseSensitive | engine::kIndexNoStopWords;
    // Returns a random selection from the given option bits.
    const auto some = [&](uint32_t options) { return static_cast<uint16_t>(random() & options); };
    // The choice is kept in a member because Holds must know which words the built-in text field
    // lacks.
    for (bool& isLeftOut : areLeftOutOfText_) isLeftOut = random() % 4 == 0;
    const auto leftOut = [&](int field) {
      return areLeftOutOfText_[field] ? engine::kIndexLeftOutOfText : 0;
    };
    // Unlike the next two fields, this one never gets kIndexCaseSensitive. It is also the field in
    // which MakeLeaf compares words by their order.
    infobase.AddItem(kWithPositions, "Placed", engine::kFieldClass, engine::kTextType,
                     engine::kIndexWords | engine::kIndexInOuterField | engine::kIndexPositions |
                         some(engine::kIndexNoStopWords) | leftOut(0));
    // Never has positions, so a proximity operator in this field can't be answered from the
    // field's index alone.
    infobase.AddItem(kWithoutPositions, "Plain", engine::kFieldClass, engine::kTextType,
                     engine::kIndexWords | engine::kIndexInOuterField | some(kAny) | leftOut(1));
    // Always has tags, but words and positions only by chance. The rounds therefore cover fields
    // with and without an index of their own words.
    infobase.AddItem(kWithTags, "Marked", engine::kFieldClass, engine::kTextType,
                     engine::kIndexInOuterField | engine::kIndexTags |
                         some(kAny | engine::kIndexWords | engine::kIndexPositions));
    infobase.AddItem(kRed, "Red", engine::kHighlighterClass, engine::kTextType,
                     engine::kIndexWords | engine::kIndexInOuterField);
    for (const auto& typed : kTyped)
      infobase.AddItem(typed.id, typed.name, engine::kFieldClass, typed.type, engine::kIndexValue);
    for (uint32_t id = kFirstItem; const auto& item : kItems)
      infobase.AddItem({id++}, item.name, item.itemClass, engine::kTextType, 0);
    records_.clear();
    positions_.clear();
    const size_t count = 1 + random() % 40;
    for (size_t i = 0; i < count; ++i) {
      Record record{.level = static_cast<int>(random() % 8 < 3 ? 1 + random() % 2 : 0)};
      // With only two headings, several records often have the same one, which the heading queries
      // in MakeLeaf need.
      record.heading = random() % 2 ? "ta" : "tb";
      while (random() % 2) record.items.insert(random() % std::size(kItems));
      for (std::vector<int>& values : record.values)
        while (random() % 2) values.push_back(static_cast<int>(random() % 27));
      // Declared outside the loop so that paragraph, sentence and open fields carry over from one
      // word to the next.
      Word word{"", 1, 1, {}};
      uint32_t occurrences = 0;
      // There is always at least one word. The function for "not" depends on this to find records
      // outside of fields.
      for (size_t left = 1 + random() % 12; left > 0; --left) {
        if (random() % 6 == 0) ++word.paragraph;
        if (random() % 5 == 0) ++word.sentence;
        // Each word has a chance of one in four to begin or end each field. A field that begins
        // gets a new number, so if it ends and begins again later, the two occurrences differ.
        for (uint32_t& field : word.field)
          if (random() % 4 == 0) field = field ? 0 : ++occurrences;
        word.text = kWords[random() % 6];
        record.words.push_back(word);
      }
      // Use positions with one, two and three parts.
      storage::CTumbler position{static_cast<uint32_t>(i / 4 + 1)};
      // Records 0 to 4 get the positions 1, 1.1, 1.2, 1.3.9 and 2. The positions must ascend with
      // the index, because the simple search treats the order of the indexes as the order of the
      // records.
      if (i % 4) position.Tumble(static_cast<uint32_t>(i % 4));
      if (i % 4 == 3) position.Tumble(9);
      infobase.AddRecord(position, record.GetText(),
                         record.level == 0   ? STAVID{}
                         : record.level == 1 ? MemoryInfobase::kChapter
                                             : MemoryInfobase::kSection);
      // Both vectors grow together: an index in one is the index of the same record in the other,
      // and is what Records contains.
      positions_.push_back(position);
      records_.push_back(record);
    }
  }

  // ---- The simple search.

  bool Holds(const Word& word, int field) const {
    // Decides whether a query for this field can see the word. Without a field, the built-in text
    // field is searched, and words in any field that was left out of it are invisible there. If
    // "Placed" is left out, "cat" inside it is found by [field,Placed:cat] but not by a plain cat.
    if (field >= 0) return word.field[field];
    for (size_t i = 0; i < std::size(areLeftOutOfText_); ++i)
      if (areLeftOutOfText_[i] && word.field[i]) return false;
    return true;
  }

  // Returns the indexes of the words in the record that equal one of the texts and that the field
  // contains. Spelling is compared exactly, as each word has only one.
  Positions Find(size_t record, const std::set<std::string>& texts, int field) const {
    Positions found;
    const auto& words = records_[record].words;
    for (uint32_t i = 0; i < words.size(); ++i)
      if (texts.contains(words[i].text) && Holds(words[i], field)) found.insert(i);
    return found;
  }

  // Returns the positions of both words of a phrase.
  Positions FindPhrase(size_t record, const std::vector<std::string>& phrase, int field) const {
    // The phrase is empty or has two words. Both positions of each match are collected in one set,
    // so the pairs themselves are lost: "cat dog emu cat dog" gives 0, 1, 3 and 4 for "cat dog".
    Positions found;
    const auto& words = records_[record].words;
    // Checking for an empty phrase first protects the accesses to its two words below.
    for (uint32_t i = 1; !phrase.empty() && i < words.size(); ++i) {
      if (words[i - 1].text != phrase[0] || words[i].text != phrase[1]) continue;
      if (!Holds(words[i - 1], field) || !Holds(words[i], field)) continue;
      // Only the field with tags distinguishes its occurrences. There, a phrase mustn't begin in
      // one and end in another.
      if (field != kFieldWithTags || words[i - 1].field[field] == words[i].field[field])
        found.insert({i - 1, i});
    }
    return found;
  }

  // Reports whether it is possible to choose a different word for each operand so that `fits` returns true.
  using Fits = std::function<bool(const std::vector<uint32_t>& taken)>;
  // Tries all combinations by backtracking. `taken` must be empty at the first call, and taken[k]
  // is the word chosen for operand k, so `fits` can check the order of the operands. An operand
  // without positions makes the result false, because its loop has nothing to try.
  static bool Choose(const std::vector<Positions>& operands, const Fits& fits, std::vector<uint32_t>& taken) {
    if (taken.size() == operands.size()) return fits(taken);
    for (const uint32_t position : operands[taken.size()]) {
      // A word can't stand for two operands. "cat cat" therefore needs two occurrences of "cat".
      if (std::find(taken.begin(), taken.end(), position) != taken.end()) continue;
      taken.push_back(position);
      const bool found = Choose(operands, fits, taken);
      // Removed before returning, so that the caller finds `taken` as it was, whatever the result.
      taken.pop_back();
      if (found) return true;
    }
    return false;
  }

  Records Where(const std::function<bool(size_t record)>& matches) const {
    Records found;
    for (size_t i = 0; i < records_.size(); ++i)
      if (matches(i)) found.insert(i);
    return found;
  }
  // The range of a heading ends at the next heading of the same or a higher level.
  size_t GetEnd(size_t heading) const {
    // Returns the index after the last record in the range. With the levels 1, 2, 0, 2, 1, the
    // range of record 0 ends at 4 and that of record 1 at 3. The record must be a heading: for
    // level 0, nothing would stop the loop before the last record, so callers check the level
    // first.
    size_t end = heading + 1;
    while (end < records_.size() && (!records_[end].level || records_[end].level > records_[heading].level))
      ++end;
    return end;
  }

  // Returns the matching headings and all records in their ranges. Records that aren't headings
  // are ignored even if `matches` accepts them. Ranges may be nested, and the set keeps a record
  // only once.
  Records Under(const std::function<bool(size_t heading)>& matches) const {
    Records found;
    for (size_t heading = 0; heading < records_.size(); ++heading)
      for (size_t i = heading; records_[heading].level && matches(heading) && i < GetEnd(heading); ++i)
        found.insert(i);
    return found;
  }

  // ---- Random queries.

  Query MakeWord(std::mt19937& random) {
    const std::string word = kWords[random() % 6];
    return {word, [=, this](int field) {
              return Where([&](size_t i) { return !Find(i, {word}, field).empty(); });
            }};
  }

  Query MakeProximity(std::mt19937& random) {
    // The order encodes the meaning that isMatch uses. Even indexes require the order of the
    // operands. Indexes 0 and 1 limit the distance, 2 and 3 require the same paragraph, and 4 and
    // 5 the same sentence.
    static constexpr const char* kKeywords[] = {"orderedprox",    "windowprox",      "paraorderedprox",
                                                "parawindowprox", "sentorderedprox", "sentwindowprox"};
    const size_t kind = random() % 6, count = 2 + random() % 2;
    // Written into the query for all six operators, but isMatch considers it only for the first
    // two.
    const uint32_t distance = random() % 7;
    struct Operand {
      std::set<std::string> words;
      std::vector<std::string> phrase;  // can be in the text instead of the words; empty for none
    };
    std::vector<Operand> operands;
    std::string text = '[' + std::string(kKeywords[kind]) + ',' + std::to_string(distance) + ':';
    for (size_t i = 0; i < count; ++i) {
      // The reference is valid only during this iteration, because the next emplace_back may move
      // the operands.
      std::set<std::string>& words = operands.emplace_back(Operand{{kWords[random() % 6]}, {}}).words;
      // The second word can equal the first. The set then holds one word, and the "or" has a
      // single operand unless a phrase follows.
      if (random() % 3 == 0) {
        words.insert(kWords[random() % 6]);
        text += "[or:";
        for (const std::string& word : words) text += word + ' ';
        if (random() % 2) {
          operands.back().phrase = {kWords[random() % 6], kWords[random() % 6]};
          text += "[orderedprox,0:" + operands.back().phrase[0] + ' ' + operands.back().phrase[1] + ']';
        }
        text += ']';
      } else if (random() % 6 == 0) {
        // The first two letters identify the word, so the wildcard finds the same as the word
        // itself.
        text += words.begin()->substr(0, 2) + "* ";
      } else {
        text += *words.begin() + ' ';
      }
    }
    const auto isMatch = [=, this](size_t i, int field, const std::vector<Positions>& places) {
      const auto& words = records_[i].words;
      // The window can't be smaller than the number of operands. With 3 operands, the distances 0
      // to 3 all mean three consecutive words. The number of places is used, not `count`, because
      // a phrase that is split up below adds an operand.
      const size_t size = std::max<size_t>(distance, places.size());
      std::vector<uint32_t> taken;
      return Choose(
          places,
          [&](const std::vector<uint32_t>& taken) {
            if (kind % 2 == 0 && !std::is_sorted(taken.begin(), taken.end())) return false;
            // Checking the outermost words is enough. Paragraph and sentence numbers never
            // decrease, and an occurrence of a field is an unbroken run of words, so the words
            // between them agree too.
            const auto [low, high] = std::minmax_element(taken.begin(), taken.end());
            if (field == kFieldWithTags && words[*low].field[field] != words[*high].field[field])
              return false;  // not in the same occurrence of the field
            // `size` counts the words at both ends: positions 2 and 5 need a window of 4, since 5
            // - 2 < 4.
            if (kind < 2) return *high - *low < size;
            if (kind < 4) return words[*low].paragraph == words[*high].paragraph;
            return words[*low].sentence == words[*high].sentence;
          },
          taken);
    };
    // The operands are copied into the function, which searches the records when it is called.
    return {text + ']', [=, this](int field) {
              return Where([&](size_t i) {
                // In a phrase, the words of each operand's phrase can also be operands themselves.
                std::vector<std::vector<Positions>> wordings{{}};
                // Builds all ways to read the operands, starting with a single empty one. Take the
                // phrase a [or:x "b c"] d and the text "a b c d". With three operands, a and d are
                // 3 apart, which isn't less than 3. If b and c are separate operands, there are
                // four, and 3 < 4 fits. An operand with a phrase can therefore double the number
                // of wordings.
                for (const auto& [words, phrase] : operands) {
                  const std::vector<std::vector<Positions>> before = std::exchange(wordings, {});
                  for (std::vector<Positions> wording : before) {
                    wording.push_back(Find(i, words, field));
                    // A phrase in an operand counts as either of its two words, so its positions
                    // join those of the single words.
                    wording.back().merge(FindPhrase(i, phrase, field));
                    wordings.push_back(wording);
                    // Only an ordered operator whose window has no room for other words acts as a
                    // phrase. With a larger distance, the phrase stays one operand.
                    if (phrase.empty() || kind != 0 || distance > count) continue;
                    // Replaces the combined positions, which were just stored in the first
                    // wording, with one operand for each word of the phrase.
                    wording.pop_back();
                    for (const std::string& word : phrase) wording.push_back(Find(i, {word}, field));
                    wordings.push_back(wording);
                  }
                }
                return std::ranges::any_of(wordings, [&](const std::vector<Positions>& places) {
                  return isMatch(i, field, places);
                });
              });
            }};
  }

  // Returns one or two comparisons that a single value must satisfy. Their "and" has a label, which prevents
  // them from being combined with comparisons in an outer "and".
  static std::pair<std::string, std::function<bool(int)>> MakeBounds(
      std::mt19937& random, int limit, const std::function<std::string(int)>& write) {
    std::string text;
    // Both limits are inclusive and start as the full range.
    int low = 0, high = limit - 1;
    for (size_t left = 1 + random() % 2; left > 0; --left) {
      const int bound = static_cast<int>(random() % limit);
      const bool isUpper = random() % 2, isInclusive = random() % 2;
      text += std::string(isUpper ? "[<" : "[>") + (isInclusive ? "=:" : ":") + write(bound) + ']';
      // An exclusive bound moves the limit by one: "[<:" with 5 makes `high` 4, and "[<=:" with 5
      // makes it 5. If two bounds contradict each other, `low` exceeds `high` and no value is
      // accepted, which is a useful case too.
      if (isUpper) high = std::min(high, bound - !isInclusive);
      if (!isUpper) low = std::max(low, bound + !isInclusive);
    }
    return {"[and,Range:" + text + ']', [=](int value) { return low <= value && value <= high; }};
  }

  Query MakeValue(std::mt19937& random) {
    const size_t typed = random() % std::size(kTyped);
    const int wanted = static_cast<int>(random() % 27);
    // The text of the condition and the function that checks it must always be replaced together.
    // The default is a search for one exact value.
    std::pair<std::string, std::function<bool(int)>> condition{kTyped[typed].write(wanted),
                                                               [=](int value) { return value == wanted; }};
    if (random() % 2) {
      condition = MakeBounds(random, 27, kTyped[typed].write);
    } else if (kTyped[typed].id == kDay && random() % 2) {  // any day of a month
      condition = {condition.first.replace(2, 1, "*"), [=](int value) { return value / 3 == wanted / 3; }};
    }
    // One value has to meet the whole condition. A record with the values 2 and 20 doesn't match a
    // range from 5 to 10. The outer field is ignored, because the query names its own.
    return {std::string("[field,") + kTyped[typed].name + ':' + condition.first + ']', [=, this](int) {
              return Where(
                  [&](size_t i) { return std::ranges::any_of(records_[i].values[typed], condition.second); });
            }};
  }

  // Returns a query that doesn't contain any other queries as operands.
  Query MakeLeaf(std::mt19937& random) {
    // Taking the heading from an existing record ensures that the heading queries below have
    // something to find. There must be at least one record, which Fill guarantees.
    const size_t which = random() % records_.size();
    const Record& some = records_[which];
    const std::string a = kWords[random() % 6], b = kWords[random() % 6];
    // Wraps a result that is computed now, unlike in the other Make functions. It ignores the
    // field, which is possible because Make uses leaves only outside of fields.
    const auto known = [](std::string text, Records found) {
      return Query{std::move(text), [found](int) { return found; }};
    };
    const auto holding = [&](const std::set<std::string>& words, int field) {
      return Where([&](size_t i) { return !Find(i, words, field).empty(); });
    };
    const auto isNamed = [&](size_t i) { return records_[i].level && records_[i].heading == some.heading; };
    const auto isAlike = [&](size_t i) { return isNamed(i) && records_[i].level == some.level; };
    const std::string level = some.level == 1 ? "Chapter," : "Section,";
    // The last three cases need a heading, so they are available only if the chosen record is one.
    // This also ensures that the first match for "tocnode" exists.
    switch (random() % (some.level ? 11 : 8)) {
      case 0: {
        const size_t item = which % std::size(kItems);
        return known(std::string("[") + kItems[item].keyword + ',' + kItems[item].name + ']',
                     Where([&](size_t i) { return records_[i].items.contains(item); }));
      }
      case 1:
        // Finds both groups, but not the bookmark "Ga", whose name fits the pattern too.
        return known("[group,G*]", Where([&](size_t i) {
                       return records_[i].items.contains(0) || records_[i].items.contains(1);
                     }));
      case 2:
        return known("[highlighter,Red:" + a + ']', holding({a}, 3));
      case 3:
        // Without content, the operator finds records in which the field or highlighter occurs. It
        // always contains a word when it does, so looking for all six words is equivalent.
        return random() % 2 ? known("[highlighter,Red]", holding({std::begin(kWords), std::end(kWords)}, 3))
                            : known("[field,Plain]", holding({std::begin(kWords), std::end(kWords)}, 1));
      case 4: {
        // Here the numbers are indexes in kWords. If MakeBounds accepts 2 to 4, the expected words
        // are "emu", "Fox" and "gnu".
        const auto [text, accepts] = MakeBounds(random, 6, [](int n) { return kWords[n]; });
        std::set<std::string> words;
        for (int n = 0; n < 6; ++n)
          if (accepts(n)) words.insert(kWords[n]);
        return known("[field,Placed:" + text + ']', holding(words, 0));
      }
      case 5:
        // The comment is three characters long and contains a bracket, which mustn't end it.
        // "merge" is expected to find the same records as "or", and the question mark replaces the
        // first letter of the second word.
        return known("[comment,3:a]b][merge:" + a + " ?" + b.substr(1) + ']', holding({a, b}, -1));
      case 6:
        // Expected wherever the two words are in the record, in any order and at any distance.
        return known("[approxphrase:" + a + ' ' + b + ']',
                     Where([&](size_t i) { return !Find(i, {a}, -1).empty() && !Find(i, {b}, -1).empty(); }));
      case 7: {  // consecutive records that include both words
        const size_t distance = random() % 5;
        const Records second = holding({b}, -1);
        Records first = holding({a}, -1), found;
        // The query has a [not:] for the second word in its first operand, so the two sets have no
        // record in common.
        for (const size_t i : second) first.erase(i);
        for (const size_t x : first)
          for (const size_t y : second)
            if (std::max(x, y) - std::min(x, y) < std::max<size_t>(distance, 2)) found.insert({x, y});
        return known(
            "[recordprox," + std::to_string(distance) + ":[and:" + a + " [not:" + b + "]] " + b + ']', found);
      }
      case 8:
        // This finds the headings themselves, whereas the next case also finds the records below
        // them.
        return known("[headings," + level + some.heading + ']', Where(isAlike));
      case 9:
        return known("[tocheadings," + level + some.heading + ']', Under(isAlike));
      default:
        // Of all headings with this text, only the first counts, whatever its level.
        return known("[tocnode," + some.heading + ']',
                     Under([first = *Where(isNamed).begin()](size_t i) { return i == first; }));
    }
  }

  // `depth` limits how deeply operators are nested. `inField` allows only operators that can be inside a
  // field.
  Query Make(std::mt19937& random, int depth, bool inField) {
    const auto next = [&] { return Make(random, depth - 1, inField); };
    if (depth == 0) return MakeWord(random);
    // The first six cases are the ones allowed inside a field, so their order matters. Of the 18
    // cases, 12 and 13 give values and the last four give leaves.
    switch (random() % (inField ? 6 : 18)) {
      case 0:
        return MakeWord(random);
      case 1: {
        const Query a = next(), b = next(), c = next();
        // The operands are copied into the function, because it is called after these variables
        // are gone. The field is passed on to all of them.
        return {"[and:" + a.text + ' ' + b.text + ' ' + c.text + ']', [=](int field) {
                  Records found;
                  for (size_t i : a.find(field))
                    if (b.find(field).contains(i) && c.find(field).contains(i)) found.insert(i);
                  return found;
                }};
      }
      case 2: {
        const Query a = next(), b = next();
        return {"[or:" + a.text + ' ' + b.text + ']', [=](int field) {
                  Records found = a.find(field);
                  found.merge(b.find(field));
                  return found;
                }};
      }
      case 3: {
        const Query a = next(), b = next();
        return {"[xor:" + a.text + ' ' + b.text + ']', [=](int field) {
                  const Records inA = a.find(field), inB = b.find(field);
                  Records found;
                  std::set_symmetric_difference(inA.begin(), inA.end(), inB.begin(), inB.end(),
                                                std::inserter(found, found.end()));
                  return found;
                }};
      }
      case 4: {
        const Query a = next();
        return {"[not:" + a.text + ']', [=, this](int field) {
                  // A negated query finds records that contain the field but don't match. Inside
                  // [field,Plain:...], a record without any word in "Plain" isn't found, although
                  // it lacks the denied word too.
                  const Records denied = a.find(field);
                  return Where([&](size_t i) {
                    return !denied.contains(i) &&
                           std::any_of(records_[i].words.begin(), records_[i].words.end(),
                                       [&](const Word& word) { return field < 0 || word.field[field]; });
                  });
                }};
      }
      case 5:
        return MakeProximity(random);
      case 6: {
        const Query a = Make(random, depth - 1, true);
        int which = static_cast<int>(random() % 3);
        // In this field, "and" applies to a single occurrence. Case 7 tests this.
        if (which == kFieldWithTags && a.text.find("[and:") != a.text.npos) which = 1;
        constexpr const char* kNames[] = {"Placed", "Plain", "Marked"};
        // The operand is searched in the field named here, whatever field was passed in.
        return {std::string("[field,") + kNames[which] + ':' + a.text + ']',
                [=](int) { return a.find(which); }};
      }
      case 7: {  // in the same occurrence of a field
        const std::string a = kWords[random() % 6], b = kWords[random() % 6], c = kWords[random() % 6];
        return {"[field,Marked:[and:" + a + " [or:" + b + ' ' + c + "]]]", [=, this](int) {
                  return Where([&](size_t i) {
                    const auto& words = records_[i].words;
                    std::vector<uint32_t> taken;
                    // Two words match only if they have the same occurrence number. If a field
                    // contains "cat", ends, and begins again with "dog", this isn't a match.
                    return Choose(
                        {Find(i, {a}, 2), Find(i, {b, c}, 2)},
                        [&](const std::vector<uint32_t>& taken) {
                          return words[taken[0]].field[2] == words[taken[1]].field[2];
                        },
                        taken);
                  });
                }};
      }
      case 8: {  // below the same heading
        const Query a = MakeWord(random), b = MakeWord(random);
        const int level = 1 + static_cast<int>(random() % 2);
        return {
            std::string("[levelprox,") + (level == 1 ? "Chapter:" : "Section:") + a.text + ' ' + b.text + ']',
            [=, this](int) {
              const Records inA = a.find(-1), inB = b.find(-1);
              Records found;
              for (size_t heading = 0; heading < records_.size(); ++heading) {
                if (records_[heading].level != level) continue;
                const size_t end = GetEnd(heading);
                // Tells whether the range of the heading contains a member of the set, by looking
                // at the first member that isn't before the heading.
                const auto has = [&](const Records& set) {
                  const auto first = set.lower_bound(heading);
                  return first != set.end() && *first < end;
                };
                if (!has(inA) || !has(inB)) continue;
                // Both words must be somewhere in the range, possibly in different records. Only
                // the records that contain one of them are found, not the whole range.
                for (size_t i = heading; i < end; ++i)
                  if (inA.contains(i) || inB.contains(i)) found.insert(i);
              }
              return found;
            }};
      }
      case 9: {
        const Query a = next();
        const int level = 1 + static_cast<int>(random() % 2);
        const bool withMembers = random() % 2;
        return {std::string(withMembers ? "[addparents," : "[parents,") +
                    (level == 1 ? "Chapter:" : "Section:") + a.text + ']',
                [=, this](int field) {
                  const Records members = a.find(field);
                  Records found = withMembers ? members : Records();
                  // The heading must come before the member, so a heading isn't its own parent.
                  // Ranges of the same level don't overlap, so there is at most one parent per
                  // member. If none encloses it, nothing is added.
                  for (const size_t member : members)
                    for (size_t heading = 0; heading < member; ++heading)
                      if (records_[heading].level == level && GetEnd(heading) > member) found.insert(heading);
                  return found;
                }};
      }
      case 10: {
        const Query a = next();
        return {"[children,Chapter:" + a.text + ']', [=, this](int field) {
                  const Records headings = a.find(field);
                  // Sections in the operand's result are ignored because the query names the
                  // chapter level. The chapter itself is part of its range and is found too.
                  return Under([&](size_t i) { return records_[i].level == 1 && headings.contains(i); });
                }};
      }
      case 11:
        return {"[headings,Section]",
                [this](int) { return Where([this](size_t i) { return records_[i].level == 2; }); }};
      case 12:
      case 13:
        return MakeValue(random);
      default:
        return MakeLeaf(random);
    }
  }

  // Parses and runs the query. A null universe means that all records are searched. Errors are
  // reported with the text of the query, and the hit count of the tree must agree with the result.
  static storage::Set Search(MemoryInfobase& infobase, const std::string& text, SetPtr universe = {}) {
    const auto tree = CreateQueryTree(infobase, text);
    EXPECT_EQ(tree->GetError(), "") << text;
    const QueryResult result = tree->DoQuery(infobase, universe);
    EXPECT_EQ(tree->GetHitCount(), result.hits->GetCount());
    return result.hits->GetOrderedSet();
  }
  storage::Set SetOf(const Records& records) const {
    storage::Set set;
    for (const size_t i : records) set.Add(positions_[i]);
    return set;
  }

  std::vector<Record> records_;
  bool areLeftOutOfText_[2] = {};  // for the first two entries in Word::field
  std::vector<storage::CTumbler> positions_;
};

TEST_F(QueryTest, FindsTheSameAsASimpleSearch) {
  const uint32_t seed = platform::GetTestSeed();
  std::mt19937 random(seed);
  for (int round = 0; round < 60; ++round) {
    // Test with and without word positions in the built-in text field.
    MemoryInfobase infobase(engine::kIndexWords | (round % 2 ? engine::kIndexPositions : 0) |
                            (round % 3 ? 0 : engine::kIndexNoStopWords));
    Fill(random, infobase);
    for (int i = 0; i < 60; ++i) {
      // The depth cycles through 1 to 3 while every fourth query gets a universe, so queries of
      // all depths are also tested with hidden records.
      const Query query = Make(random, 1 + i % 3, false);
      storage::Set expected = SetOf(query.find(-1));
      // Search only some of the records, as for users who aren't allowed to see the others.
      SetPtr universe;
      if (i % 4 == 0) {
        Records visible;
        for (size_t record = 0; record < records_.size(); ++record)
          if (random() % 2) visible.insert(record);
        universe = std::make_shared<const storage::Set>(SetOf(visible));
      }
      const storage::Set found = Search(infobase, query.text, universe);
      if (universe) {
        // Some operators depend on neighboring records and ignore hidden ones, which the simple search can't
        // do.
        const bool isLocal = query.text.find("prox,C") == std::string::npos &&
                             query.text.find("prox,S") == std::string::npos &&
                             query.text.find("[recordprox") == std::string::npos &&
                             query.text.find("parents,") == std::string::npos &&
                             query.text.find("[children,") == std::string::npos;
        // For operators that aren't local, the result is compared with itself, limited to the
        // visible records. This still proves that no hidden record is found.
        expected = Intersection(isLocal ? expected : found, *universe);
      }
      // The seed and the query are reported so that a failure can be reproduced.
      ASSERT_EQ(found, expected) << query.text << " seed " << seed << " round " << round;
    }
  }
}

// If the index of the built-in text field isn't sufficient, the query uses the field's own words in the
// index, or reads the texts of the records.
TEST_F(QueryTest, FindsWordsInAnyFieldWithTags) {
  constexpr uint16_t kWords = engine::kIndexWords, kPlaces = engine::kIndexPositions;
  const std::string begin = MemoryInfobase::MakeBeginTag(kWithTags),
                    end = MemoryInfobase::MakeEndTag(kWithTags);
  const struct {
    // Options of the "Marked" field. The outer loop varies those of the built-in text field
    // separately.
    uint16_t options;
    const char* query;
    storage::Set found;
  } kCases[] = {
      {kWords, "the", {{3}}},
      {kWords, "oak", {{1}, {3}, {4}}},
      {kWords, "[orderedprox,0:oak tree]", {{1}, {3}}},
      {kWords, "[and:the [not:tree]]", {}},
      {kWords, "[and:[or:the oak] tree]", {{1}, {3}}},  // in the same occurrence of the field
      {kWords, "elm", {{7}}},                           // even if it is inside another field
      {kWords, "*", {{1}, {2}, {3}, {4}, {5}, {7}}},
      {kWords, "[or:elm *]", {{1}, {2}, {3}, {4}, {5}, {7}}},
      {0, "the", {{3}}},
      {0, "[orderedprox,0:oak tree]", {{1}, {3}}},
      {engine::kIndexCaseSensitive, "Oak", {{1}, {3}, {4}}},  // ignores case, because the field's own words
                                                              // aren't indexed
      {kWords | engine::kIndexCaseSensitive, "Oak", {{1}, {4}}},
      {kWords | engine::kIndexCaseSensitive, "[orderedprox,0:Oak tree]", {{1}}},
      {engine::kIndexValue, "oak tree", {{1}}},
      {engine::kIndexValue, "tree", {{2}, {4}}},
      {engine::kIndexValue, "the oak tree", {{3}}},
      {engine::kIndexValue, "\"Smith-Jones, J. (1.5)\"", {{5}}},
      {engine::kIndexValue, "Smith-*", {{5}}},
  };
  // The unary plus turns the constant into an int like the other two elements, as a braced list in
  // a range loop needs a single type.
  for (const uint16_t text : {kWords | kPlaces, +kWords, kWords | kPlaces | engine::kIndexNoStopWords}) {
    for (const auto& [options, query, found] : kCases) {
      MemoryInfobase infobase(text);
      infobase.AddItem(kWithTags, "Marked", engine::kFieldClass, engine::kTextType,
                       options | engine::kIndexTags);
      infobase.AddItem(kWithoutPositions, "Plain", engine::kFieldClass, engine::kTextType, kWords);
      // "the" is outside the field here and "oak" is outside it in record 2, so a search that
      // ignores the tags would find too much.
      infobase.AddRecord({1}, begin + "Oak tree" + end + " the end");
      infobase.AddRecord({2}, "the oak " + begin + "tree" + end);
      infobase.AddRecord({3}, begin + "the oak tree" + end + " Oak");
      // Both words are in the field, but in different occurrences, so neither the phrase nor an
      // "and" may match.
      infobase.AddRecord({4}, begin + "Oak" + end + ' ' + begin + "tree" + end);
      infobase.AddRecord({5}, begin + "Smith-Jones, J. (1.5)" + end);
      infobase.AddRecord({6}, "an elm");
      // Together with record 6, this checks nesting: "elm" is inside "Marked" here by way of an
      // inner field, and in no field there.
      infobase.AddRecord({7}, begin + "an " + MemoryInfobase::MakeBeginTag(kWithoutPositions) + "elm" +
                                  MemoryInfobase::MakeEndTag(kWithoutPositions) + end);
      EXPECT_EQ(Search(infobase, std::string("[field,Marked:") + query + ']'), found)
          << query << ' ' << options << ' ' << text;
    }
  }
}

// If many records contain the words, a proximity operator first uses the index of the built-in text field to
// find out which records it has to read. This index doesn't contain values.
TEST_F(QueryTest, FindsValuesNearEachOther) {
  constexpr uint32_t kMany = 150;
  MemoryInfobase infobase;
  infobase.AddItem(kWithoutPositions, "Plain", engine::kFieldClass, engine::kTextType, engine::kIndexValue);
  const auto value = [](const std::string& text) {
    return MemoryInfobase::MakeBeginTag(kWithoutPositions) + text +
           MemoryInfobase::MakeEndTag(kWithoutPositions);
  };
  // In odd records, one word separates "rose" from "oak", so they fit into a window of four. In
  // even records, five words do. Exactly half of the 150 records must be found.
  for (uint32_t i = 1; i <= kMany; ++i)
    infobase.AddRecord({i},
                       value("red rose") + (i % 2 ? " and " : " and then a very old ") + value("oak tree"));
  EXPECT_EQ(Search(infobase, "[field,Plain:[windowprox,4:[or:red rose] [or:oak tree]]]").GetCount(),
            kMany / 2);
}

TEST_F(QueryTest, WordsWithoutPositionsMatchAnywhereInTheRecord) {
  MemoryInfobase infobase(engine::kIndexWords | engine::kIndexPositions | engine::kIndexNoStopWords);
  // Record 3 is the one that must not match: it has no "of", and "red" separates its "zoo" from
  // "emu". In record 4, "zoo" comes after "emu", so the match depends on "of".
  infobase.AddRecord({1}, "tale of emu");
  infobase.AddRecord({2}, "zoo emu");
  infobase.AddRecord({3}, "zoo red emu");
  infobase.AddRecord({4}, "tale of emu and red zoo");
  // The same alternatives as plain words, inside a nested "or" with a label, and as a wildcard.
  // "off" is in none of the records.
  for (const char* query : {"[or:of zoo]", "[or:[or,Mine:of off] zoo]", "[or:?f zoo]"}) {
    EXPECT_EQ(Search(infobase, "[orderedprox,0:" + std::string(query) + " emu]"),
              (storage::Set{{1}, {2}, {4}}))
        << query;
  }
}

// Records in which the words aren't near each other in the built-in text field are skipped, unless this field
// doesn't contain all words.
TEST_F(QueryTest, FindsPhrasesInFieldsThatAreNestedInLeftOutOnes) {
  constexpr STAVID kNote{10}, kPlain{11};
  constexpr uint16_t kWords = engine::kIndexWords;
  MemoryInfobase infobase;
  infobase.AddItem(kNote, "Note", engine::kFieldClass, engine::kTextType,
                   kWords | engine::kIndexLeftOutOfText);
  infobase.AddItem(kPlain, "Plain", engine::kFieldClass, engine::kTextType,
                   kWords | engine::kIndexInOuterField);
  const auto in = [](const STAVID& field, const std::string& text) {
    return MemoryInfobase::MakeBeginTag(field) + text + MemoryInfobase::MakeEndTag(field);
  };
  constexpr uint32_t kCount = 150;
  for (uint32_t i = 1; i <= kCount; ++i) infobase.AddRecord({i}, in(kNote, "emu " + in(kPlain, "cat dog")));
  EXPECT_EQ(Search(infobase, "[field,Plain:[orderedprox,0:cat dog]]").GetCount(), kCount);
  // This phrase crosses the beginning of the inner field, so the words of "Plain" must also count
  // as words of "Note".
  EXPECT_EQ(Search(infobase, "[field,Note:[orderedprox,0:emu cat]]").GetCount(), kCount);
  // Outside of fields nothing is found, because all of the text is in a field that is left out.
  EXPECT_EQ(Search(infobase, "[or:emu cat]").GetCount(), 0u);
}

TEST_F(QueryTest, FindsTheSamePartitionsAsASimpleSearch) {
  const uint32_t seed = platform::GetTestSeed();
  std::mt19937 random(seed);
  for (int round = 0; round < 100; ++round) {
    MemoryInfobase infobase;
    Fill(random, infobase);
    const Query a = MakeWord(random), b = MakeProximity(random), c = MakeWord(random);
    const std::string text = "[partition,Chapter][and:" + a.text + ' ' + b.text + " [not:" + c.text + "]]";
    // The operators apply to a whole chapter here: `a` and `b` may be in different records of its
    // range, and `c` must be in none of them. The level is checked first because GetEnd needs a
    // heading.
    const Records chapters = Where([&](size_t heading) {
      const auto holds = [&](const Query& query) {
        return std::ranges::any_of(query.find(-1),
                                   [&](size_t i) { return heading <= i && i < GetEnd(heading); });
      };
      return records_[heading].level == 1 && holds(a) && holds(b) && !holds(c);
    });
    const QueryResult result = CreateQueryTree(infobase, text)->DoQuery(infobase, nullptr);
    // Only the chapter headings in the result are compared. The test makes no statement about
    // other positions in it.
    ASSERT_EQ(Intersection(result.partitions->GetOrderedSet(),
                           infobase.GetHeadingsOfLevel(MemoryInfobase::kChapter)),
              SetOf(chapters))
        << text << " seed " << seed << " round " << round;
  }
}

TEST_F(QueryTest, RanksLikeScoringEveryRecord) {
  const uint32_t seed = platform::GetTestSeed();
  std::mt19937 random(seed);
  for (int round = 0; round < 200; ++round) {
    MemoryInfobase infobase;
    Fill(random, infobase);
    const Query domain = Make(random, 1, false);
    // In even rounds the query has no domain and all records take part. The domain is drawn
    // anyway.
    const Records within = round % 2 ? domain.find(-1) : Where([](size_t) { return true; });
    const auto lengths = infobase.GetRecordLengths();
    uint32_t all = 0;
    const double average =
        lengths->GetSectionLength({}, storage::CTumbler::AfterAllRecords(), all) / records_.size();

    const size_t most = 1 + random() % 12;
    std::string text =
        "[rank," + std::to_string(most) + ':' + (round % 2 ? "[domain:" + domain.text + ']' : "") + "[sum:";
    // Indexed like records_. A score of 0 means that the record contains none of the words.
    std::vector<double> scores(records_.size());
    for (size_t left = 1 + random() % 3; left > 0; --left) {
      const std::string a = kWords[random() % 6], b = kWords[random() % 6];
      const std::set<std::string> words{a, b};
      const uint32_t weight = 1 + random() % 4;
      text += "[scalar," + std::to_string(weight) + ':' + (a == b ? a : "[merge:" + a + ' ' + b + ']') + ']';
      // Counts only records within the domain, so the domain also influences how much a word
      // weighs.
      const Records holders =
          Where([&](size_t i) { return within.contains(i) && !Find(i, words, -1).empty(); });
      // With no holders the loop doesn't run, so the logarithm of 0 is never taken.
      for (const size_t i : holders) {
        const double often = Find(i, words, -1).size();
        // Rare words and short records score higher. If `all` is 98 and 10 records hold the words,
        // the first factor is 1 - ln 10 / ln 100 = 0.5. One occurrence in a record of average
        // length gives 1 / (1 + 1) = 0.5, so a weight of 2 yields 0.5. The contributions of all
        // scalars are added.
        scores[i] += weight * (1 - std::log(holders.size()) / std::log(all + 2)) * often /
                     (often + std::sqrt(lengths->GetRecordLength(positions_[i]) / average));
      }
    }
    text += "]]";
    SCOPED_TRACE(text + " seed " + std::to_string(seed) + " round " + std::to_string(round));
    std::vector<double> best = scores;
    // Records without any of the words aren't hits, even if fewer than `most` records remain.
    std::erase(best, 0);
    std::ranges::sort(best, std::greater());
    best.resize(std::min(best.size(), most));

    const QueryResult result = CreateQueryTree(infobase, text)->DoQuery(infobase, nullptr);
    ASSERT_EQ(result.hits->GetCount(), best.size());
    storage::CTumbler record;
    // Compares the score at each rank instead of the record, because records with equal scores may
    // come in any order.
    for (uint32_t i = 0; result.hits->ReadAt(i, record); ++i)
      ASSERT_NEAR(scores[std::ranges::find(positions_, record) - positions_.begin()], best[i], 1e-9) << i;
  }
}

}  // namespace
}  // namespace retrieval
