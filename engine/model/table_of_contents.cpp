#include "engine/model/table_of_contents.h"

#include <algorithm>
#include <vector>

#include "common/exception.h"
#include "engine/model/heading_levels.h"
#include "engine/model/headings.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;
using storage::CBHeading;
using storage::CBTextTerm;
using storage::CInfoItemIterator;
using storage::CTransaction;
using storage::CTumbler;
using storage::Set;

namespace {

constexpr char kSeparator = '\1';
constexpr uint32_t kPhraseFlags = NL_COMPLETE | NL_QUERY | 2;
// Maximum length of a text that is looked up in the index, in characters. Longer texts are compared with the
// headings themselves.
constexpr size_t kMaxIndexed = 49;

// A text in a contents path, in all its possible spellings. The first one is the spelling that was requested.
using HeadingText = std::vector<std::string>;

std::vector<HeadingText> SplitPath(CInfobase& infobase, std::string_view path) {
  std::vector<HeadingText> components;
  for (size_t at = 0; at <= path.size();) {
    const size_t end = std::min(path.find(kSeparator, at), path.size());
    std::string component(path.substr(at, end - at));
    LanguageInfo::TranslateWildcardsToTokens(component);
    components.push_back(
        infobase.GetLanguageInfo().GetPhraseSpellings(NormalizeHeading(infobase, component)));
    at = end + 1;
  }
  return components;
}

// Calls `visit` for each heading directly below `parent`, or for each top-level heading if `parent` is empty.
// Stops if `visit` returns false. `visit` receives the heading and the end of its range.
template <class Visit>
void ForEachChild(CInfobase& infobase, const CTumbler& parent, Visit&& visit) {
  Headings& headings = infobase.Get<Headings>();
  CTumbler limit = CTumbler::AfterAllRecords();
  CInfoItemIterator<CBHeading> heading(infobase.GetWorkingTransaction());
  if (parent.Empty()) {
    heading.ToFirst();
  } else {
    if (!heading.SkipTo(CBHeading::KeyForPosition(parent))) return;
    limit = headings.GetBranchEnd(*heading);
    heading.Next();
  }
  while (heading && heading->position < limit) {
    const CTumbler end = headings.GetBranchEnd(*heading);
    if (!visit(*heading, end)) return;
    heading.SkipTo(CBHeading::KeyForPosition(end));
  }
}

bool IsIndexBehind(CTransaction& top) {
  for (CTransaction* layer = &top; layer; layer = layer->GetMaster()) {
    storage::ChangedRecordSets& sets = storage::GetChangedRecordSets(*layer);
    if (!sets.Get(storage::LocalSet::kToIndex)->Empty() || !sets.Get(storage::LocalSet::kToUnindex)->Empty())
      return true;
  }
  return false;
}

}  // namespace

bool HasIndexedHeadings(CInfobase& infobase) {
  return infobase.HasHeadings() && !IsIndexBehind(infobase.GetWorkingTransaction());
}

namespace {

Set FindInIndex(CInfobase& infobase, const STAVID& level, const HeadingText& text);

[[noreturn]] void ThrowUnknownLevel(const STAVID& level) {
  CException::Throw(TAV_FAILED, msg::kUnknownLevelDepth,
                    {level.serial, level.second, level.replicaLow, level.replicaHigh});
}

Set LoadLevelSet(CInfobase& infobase, const STAVID& level, const STAVID& container) {
  CTransaction& work = infobase.GetWorkingTransaction();
  const auto key = storage::CBContainer::KeyForId(container);
  if (!storage::Exists(work, key)) ThrowUnknownLevel(level);
  return storage::MergeSet(work, key);
}

Set CollectLevelSet(CInfobase& infobase, const STAVID& level) {
  Set set;
  CInfoItemIterator<CBHeading> heading(infobase.GetWorkingTransaction(), 1);
  for (heading.SkipTo(CBHeading::KeyForLevel(level, {})); heading && heading->level == level; heading.Next())
    set.Add(heading->position);
  return set;
}

}  // namespace

// ---- Texts.

std::string NormalizeHeading(CInfobase& infobase, std::string_view text) {
  const LanguageInfo& language = infobase.GetLanguageInfo();
  std::string words = language.ParsePhrase(text, kPhraseFlags, kMaxHeading + 1);
  language.NL_StrToLower(words.data());
  return words;
}

std::string GetNormalizedHeading(CInfobase& infobase, const CTumbler& position) {
  return NormalizeHeading(infobase, GetHeading(infobase, position, kMaxHeading));
}

// ---- Paths.

namespace {

// Reports whether `fits` returns true for the text of a heading. Long headings can be found by their complete
// text, and also by the shortened text that is displayed in lists.
template <class Fits>
bool MatchesHeading(CInfobase& infobase, const CTumbler& position, Fits&& fits) {
  const std::string heading = GetHeading(infobase, position);
  return fits(NormalizeHeading(infobase, std::string_view(heading).substr(0, kMaxHeading))) ||
         (heading.size() > kMaxHeading && fits(NormalizeHeading(infobase, heading)));
}

// Searches for a heading by its path. Several headings can have the same text, so the search continues below
// each of them.
class PathSearch {
 public:
  PathSearch(CInfobase& infobase, const std::vector<HeadingText>& path, bool usesIndex)
      : infobase_(infobase), path_(path), useIndex_(usesIndex) {}

  bool Find(const CTumbler& parent, size_t depth = 0) {
    deepest_ = std::max(deepest_, depth);
    const auto visit = [&](const CBHeading& heading, const CTumbler&) {
      const auto isMatch = [&](const std::string& text) {
        return std::ranges::find(path_[depth], text) != path_[depth].end();
      };
      if (!MatchesHeading(infobase_, heading.position, isMatch)) return true;
      if (depth + 1 < path_.size()) return !Find(heading.position, depth + 1);
      found_ = heading.record;
      return false;
    };
    if (!useIndex_ || !ForEachIndexedChild(parent, path_[depth], visit))
      ForEachChild(infobase_, parent, visit);
    return !IsNone(found_);
  }
  const STAVID& GetFound() const { return found_; }
  const std::string& GetMissing() const { return path_[deepest_][0]; }

 private:
  // Uses the index to find the children with this text, because reading the texts of all children would take
  // too long if there are many. Returns false if too many headings have this text.
  template <class Visit>
  bool ForEachIndexedChild(const CTumbler& parent, const HeadingText& text, Visit&& visit) {
    constexpr uint32_t kMaxHeadings = 100;
    Set headings;
    for (const storage::CBLevel& level : infobase_.Get<LevelList>().GetLevels())
      headings = storage::Union(headings, FindInIndex(infobase_, level.id, text));
    if (headings.GetCount() > kMaxHeadings) return false;
    for (storage::SetCursor at(headings); !at.AtEnd(); at.Next()) {
      const auto heading =
          storage::Retrieve(infobase_.GetWorkingTransaction(), CBHeading::KeyForPosition(at.Position()));
      if (heading && infobase_.Get<Headings>().GetParentHeading(*heading) == parent &&
          !visit(*heading, heading->end))
        break;
    }
    return true;
  }

  CInfobase& infobase_;
  const std::vector<HeadingText>& path_;
  const bool useIndex_;
  size_t deepest_ = 0;
  STAVID found_{};
};

}  // namespace

STAVID FindHeadingId(CInfobase& infobase, std::string_view path) {
  const std::vector<HeadingText> components = SplitPath(infobase, path);
  if (components.size() == 1 && components[0][0].empty()) return {};
  std::vector<HeadingText> asWritten = components;
  for (HeadingText& text : asWritten) text.resize(1);
  std::string missing;
  for (const auto& texts : {asWritten, components}) {
    // Search with the index first, and then without it. In rare cases, the text of a heading in the index
    // differs from the text that is read here. For example, if the heading contains a field, the words of
    // this field may be indexed only for the field, and not as part of the heading.
    PathSearch indexed(infobase, texts, true), search(infobase, texts, false);
    if (HasIndexedHeadings(infobase) && indexed.Find({})) return indexed.GetFound();
    if (search.Find({})) return search.GetFound();
    missing = search.GetMissing();
    if (asWritten == components) break;
  }
  ThrowNotFound(msg::kRecordWord, missing);
}

// ---- Sets.

// Loads the set of headings from the index, unless some records have not been indexed yet. In that case, the
// set is outdated, so the headings are collected from the tree of headings, which is always up to date.
Set GetHeadingsOfLevel(CInfobase& infobase, const STAVID& level) {
  if (!IsIndexBehind(infobase.GetWorkingTransaction()))
    return LoadLevelSet(infobase, level, storage::NextId(level));
  if (!infobase.Get<LevelList>().LevelIdInUse(level)) ThrowUnknownLevel(level);
  return CollectLevelSet(infobase, level);
}

Set GetHeadingsDownToLevel(CInfobase& infobase, const STAVID& level) {
  if (!IsIndexBehind(infobase.GetWorkingTransaction()))
    return LoadLevelSet(infobase, level, storage::NextId(storage::NextId(level)));
  LevelList& levels = infobase.Get<LevelList>();
  if (!levels.LevelIdInUse(level)) ThrowUnknownLevel(level);
  std::vector<Set> sets;
  for (uint32_t depth = 1; depth <= levels.GetDepthOfLevel(level); ++depth)
    sets.push_back(CollectLevelSet(infobase, levels.GetLevelIdAtDepth(depth)));
  std::vector<const Set*> all;
  for (const Set& set : sets) all.push_back(&set);
  return storage::Union(std::move(all));
}

namespace {

// Returns the headings of a level that have this text according to the index.
Set FindInIndex(CInfobase& infobase, const STAVID& level, const HeadingText& text) {
  const LanguageInfo& language = infobase.GetLanguageInfo();
  CTransaction& work = infobase.GetWorkingTransaction();
  std::vector<Set> sets;
  const auto take = [&](std::string_view key) {
    sets.push_back(storage::MergeSet(work, CBTextTerm::KeyForTerm(level, key), {}));
  };
  for (const std::string& spelling : text) {
    if (!LanguageInfo::HasWildcardTokens(spelling)) {
      const std::vector<uint8_t> key = language.MakeSortKey(spelling);
      take({reinterpret_cast<const char*>(key.data()), key.size()});
      continue;
    }
    const MatchPattern pattern = language.CreateMatchPattern(spelling, false, false);
    CInfoItemIterator<CBTextTerm> term(work);
    term.SkipTo(CBTextTerm::KeyForTerm(level, pattern.minKey));
    for (int comparison = 0; term && term->field == level && comparison <= 0; term.Next()) {
      const common::Bytes key(reinterpret_cast<const uint8_t*>(term->word.data()), term->word.size());
      if (language.StrMatch(key, pattern, &comparison)) take(term->word);
    }
  }
  std::vector<const Set*> all;
  for (const Set& set : sets) all.push_back(&set);
  return storage::Union(std::move(all));
}

Set FindHeadings(CInfobase& infobase, const STAVID& level, const Set& candidates, const HeadingText& text) {
  if (text[0].empty() || text[0] == std::string(1, NL_ANY_RUN)) return candidates;
  if (text[0].size() <= kMaxIndexed && HasIndexedHeadings(infobase))
    return storage::Intersection(candidates, FindInIndex(infobase, level, text));
  Set found;
  const auto matches = [&](const std::string& own) {
    return std::ranges::any_of(
        text, [&](const std::string& spelling) { return LanguageInfo::StrMatchWithTokens(spelling, own); });
  };
  for (storage::SetCursor heading(candidates); !heading.AtEnd(); heading.Next())
    if (MatchesHeading(infobase, heading.Position(), matches)) found.Add(heading.Position());
  return found;
}

}  // namespace

Set FindHeadingsByPath(CInfobase& infobase, const STAVID& firstLevel, std::string_view path,
                       STAVID* lastLevel) {
  LevelList& levels = infobase.Get<LevelList>();
  STAVID at = firstLevel;
  Set found;
  uint32_t depth = levels.GetDepthOfLevel(firstLevel);
  bool isFirst = true;
  const std::vector<HeadingText> components = SplitPath(infobase, path);
  for (size_t i = 0; i < components.size(); ++i, ++depth) {
    if (components[i][0].empty() && i + 1 < components.size()) continue;
    at = levels.GetLevelIdAtDepth(depth);
    Set candidates = GetHeadingsOfLevel(infobase, at);
    if (!isFirst) {
      storage::CRangeSet ranges;
      for (storage::SetCursor heading(found); !heading.AtEnd(); heading.Next())
        ranges.Append(heading.Position(), infobase.Get<Headings>().GetBranchEndAt(heading.Position()));
      candidates = storage::Intersect(candidates, ranges);
    }
    found = FindHeadings(infobase, at, candidates, components[i]);
    isFirst = false;
  }
  if (lastLevel) *lastLevel = at;
  return found;
}

Set GetHeadingsBelow(CInfobase& infobase, const CTumbler& parent, ChildDepth depth, const Set* filter) {
  Set set;
  const auto add = [&](const CBHeading& heading, const CTumbler& end) {
    const uint32_t next = filter ? filter->LowerBound(heading.position) : 0;
    if (filter && next == filter->GetCount()) return false;
    if (!filter || filter->At(next) < end) set.Add(heading.position);
    return true;
  };
  if (depth == ChildDepth::kChildren) {
    ForEachChild(infobase, parent, add);
    return set;
  }
  Headings& headings = infobase.Get<Headings>();
  CInfoItemIterator<CBHeading> heading(infobase.GetWorkingTransaction());
  CTumbler limit = CTumbler::AfterAllRecords();
  if (parent.Empty()) {
    heading.ToFirst();
  } else {
    if (!heading.SkipTo(CBHeading::KeyForPosition(parent))) return set;
    limit = headings.GetBranchEnd(*heading);
    heading.Next();
  }
  for (; heading && heading->position < limit; heading.Next())
    if (!add(*heading, filter ? headings.GetBranchEnd(*heading) : limit)) break;
  return set;
}

}  // namespace engine
