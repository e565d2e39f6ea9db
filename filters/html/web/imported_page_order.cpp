#include "filters/html/web/imported_page_order.h"

namespace html {
namespace {

class ImportedPageOrder {
 public:
  ImportedPageOrder(const CUrlManager& urls, const std::deque<CUrl*>& documents)
      : urls_(urls), documents_(documents), remaining_(documents.begin(), documents.end()) {
    for (const CUrl* document : documents) {
      const Place& place = places_[document] = {Find(document, document->next), Find(document, document->up)};
      ++predecessorCounts_[place.next];
    }
    for (const CUrl* document : documents)
      if (const CUrl* chapter = places_[document].higher;
          chapter && places_[chapter].next && !LeadsToSections(chapter))
        texinfoParents_.insert(places_[chapter].higher);
    texinfoParents_.erase(nullptr);
    missingPredecessorCounts_ = predecessorCounts_;
    for (const CUrl* document : documents) IgnoreLinksThatCloseCircle(document);
  }

  std::deque<CUrl*> Sort() {
    std::unordered_set<const CUrl*> sections;
    const CUrl* previous = nullptr;
    for (CUrl* document : documents_) {
      const CUrl* const chapter = FindChapter(document, std::exchange(previous, document));
      if (urls_.IsStartDocument(*document) || predecessorCounts_.contains(document) ||
          !remaining_.contains(chapter))
        continue;
      places_[chapter].sections.push_back(document);
      sections.insert(document);
    }
    for (CUrl* document : documents_)
      if (urls_.IsStartDocument(*document) ||
          !(predecessorCounts_.contains(document) || sections.contains(document)))
        Add(document);
    // The pages that are left name each other as their next page in a circle, so none of them is the first.
    // They keep their order.
    for (CUrl* document : documents_) Add(document);
    return std::move(sorted_);
  }

 private:
  struct Place {
    CUrl *next = nullptr, *higher = nullptr;
    std::vector<CUrl*> sections = {};  // documents to insert before `next`
  };

  CUrl* Find(const CUrl* document, const std::optional<Url>& address) const {
    CUrl* const other = address ? urls_.Find(*address) : nullptr;
    return other == document ? nullptr : other;
  }

  // The last page of a manual may name the first one as its next page. The first page must not wait for the
  // last one.
  void IgnoreLinksThatCloseCircle(const CUrl* first) {
    const CUrl* document = first;
    while (document && visitedFrom_.emplace(document, first).second) document = places_[document].next;
    if (!document || visitedFrom_[document] != first) return;
    const CUrl* const begin = document;
    do {
      document = places_[document].next;
      if (predecessorCounts_[document] > 1) --missingPredecessorCounts_[document];
    } while (document != begin);
  }

  bool LeadsToSections(const CUrl* chapter) {
    const CUrl* const next = places_[chapter].next;
    return next && places_[next].higher == chapter;
  }

  // Returns the document after which this section must be inserted. Returns null if the documents' links to
  // their next pages already determine the section's position. `previous` is the document that is listed
  // before the section.
  const CUrl* FindChapter(const CUrl* section, const CUrl* previous) {
    const CUrl* const chapter = places_[section].higher;
    if (chapter && !LeadsToSections(chapter)) return chapter;
    // Some sections don't name their chapter, but are listed after it. The previous document is their chapter
    // if its next page is the next chapter. A next page that several pages have in common isn't a chapter: in
    // LilyPond manuals, it is always the last page.
    const Place& place = places_[previous];
    return place.next && predecessorCounts_[place.next] == 1 && texinfoParents_.contains(place.higher)
               ? previous
               : nullptr;
  }

  // Adds this document, its sections and its next page. Each of them is directly followed by its own sections
  // and next page. If several documents name the same next page, it follows the last of them.
  void Add(CUrl* first) {
    for (std::vector<CUrl*> following{first}; !following.empty();) {
      CUrl* const document = following.back();
      following.pop_back();
      if (remaining_.erase(document) == 0) continue;
      sorted_.push_back(document);
      const Place& place = places_[document];
      if (--missingPredecessorCounts_[place.next] == 0) following.push_back(place.next);
      following.insert(following.end(), place.sections.rbegin(), place.sections.rend());
    }
  }

  const CUrlManager& urls_;
  const std::deque<CUrl*>& documents_;
  std::unordered_map<const CUrl*, Place> places_;
  std::unordered_set<const CUrl*> remaining_;
  // For each document, the number of documents that name it as their next page.
  std::unordered_map<const CUrl*, size_t> predecessorCounts_;
  // For each document, the number of these documents that haven't been added yet.
  std::unordered_map<const CUrl*, size_t> missingPredecessorCounts_;
  // For each document, the first document whose links to next pages lead to it.
  std::unordered_map<const CUrl*, const CUrl*> visitedFrom_;
  // The parent pages of chapters in manuals made with Texinfo. There, the next page of a chapter is the next
  // chapter, not its first section.
  std::unordered_set<const CUrl*> texinfoParents_;
  std::deque<CUrl*> sorted_;
};

}  // namespace

std::deque<CUrl*> SortForReading(const CUrlManager& urls, const std::deque<CUrl*>& documents) {
  return ImportedPageOrder(urls, documents).Sort();
}

}  // namespace html
