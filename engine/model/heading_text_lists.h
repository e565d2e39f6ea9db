// Lists of headings that readers can browse.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/model/infobase.h"
#include "engine/model/name_word_and_heading_enumeration.h"

namespace engine {

// Caches sorted lists of headings. Each list contains the headings that `FindHeadingsByPath`
// (table_of_contents.h) finds for a certain level and path. The cache is cleared whenever a record is
// changed.
class HeadingTextLists final : public InfobasePart {
 public:
  struct Heading {
    std::string normalizedText, originalText;
  };
  using Texts = std::vector<Heading>;  // headings with the same words appear only once

  explicit HeadingTextLists(CInfobase& infobase) : infobase_(infobase) {}

  std::shared_ptr<const Texts> Get(const STAVID& level, std::string_view path);

  void ClearCache() { lists_.clear(); }
  void OnChange(Change) override { ClearCache(); }

 private:
  static constexpr size_t kMaxLists = 8;
  struct List {
    STAVID level;
    std::string path;
    std::shared_ptr<const Texts> texts;
  };

  CInfobase& infobase_;
  std::vector<List> lists_;
};

// The form in which a list contains the headings: their words in lower case, or the original text.
enum class HeadingTextForm { kNormalized, kOriginal };

// These functions throw TAV_END_OF_DATA if there is nothing to list.
void ListChildHeadings(CInfobase& infobase, const STAVID& heading, HeadingTextForm textForm,
                       const ListRequest& request);
void ListHeadings(CInfobase& infobase, const storage::Set& headings, HeadingTextForm textForm,
                  const ListRequest& request);
// Lists the headings that `FindHeadingsByPath` (table_of_contents.h) finds for `level` and `path`, in
// alphabetical order. Ignores the pattern in the request.
void ListHeadings(CInfobase& infobase, const STAVID& level, std::string_view path, HeadingTextForm textForm,
                  const ListRequest& request);

}  // namespace engine
