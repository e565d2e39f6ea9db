/*
 * A single walk over the visible tokens of a page fills a PagePrescan. MainContentDetector surveys
 * the page first, so the loop in ScanPage can ask to which part a token belongs. Addresses go to
 * Anchors, which queues them, while ItemCounter counts the items of lists in the main text. The
 * token number ties these steps together: it selects the part and is the key of a list in
 * `reversedLists`.
 */
#include "filters/html/reading/page_prescan.h"

#include <algorithm>

#include "filters/html/html.enu.h"
#include "filters/html/reading/doxygen_menu.h"
#include "filters/html/reading/page_converter.h"
#include "filters/html/syntax/character_classes.h"

namespace html {
namespace {

using enum Element;

// Generated manuals use "nofollow" for links to the source text of their pages. These links aren't followed,
// because the source text would only repeat the pages.
bool IsLinkToFollow(const Token& tag) {
  // A missing `rel` counts as a link to follow. The word may stand among others, as in "noopener
  // nofollow".
  return tag.IsStart() && tag.element == kAnchor &&
         common::ToAsciiLower(tag.SearchForAttr("rel").value_or("")).find("nofollow") == std::string::npos;
}

// Returns the new address of a page that has moved: <meta http-equiv=refresh content="0; url=new.html">.
std::optional<std::string> FindRedirectTarget(const Token& meta) {
  if (!common::EqualIgnoringAsciiCase(meta.SearchForAttr("http-equiv").value_or(""), "refresh"))
    return std::nullopt;
  const std::string content = meta.SearchForAttr("content").value_or("");
  // The lower-case copy serves only for the search. The address is cut from the original, because
  // paths can be case-sensitive. In "0; URL='New.html'" the match is at 3, so the text from 7 on
  // is trimmed to New.html.
  const size_t at = common::ToAsciiLower(content).find("url=");
  if (at == content.npos) return std::nullopt;
  return std::string(Trim(std::string_view(content).substr(at + 4), " \t\n\f\r'\""));
}

void QueueMenuLinks(Run& run, const CUrl& document, Anchors& anchors, const std::string& script) {
  const std::optional<Url> address = anchors.FindMenuScript(script);
  // The key is inserted last, so a script that is refused because of the depth limit isn't marked
  // as read, and a page with a lower level can still use it.
  if (!address || document.level >= run.options.limits.levelsDeep ||
      !run.menus.insert(address->GetKey()).second)
    return;
  std::optional<RetrievedItem> item;
  try {
    item = run.retrieval.GetDocument(*address, msg::kNotRetrieved);
  } catch (const flt::Failure& failure) {
    if (failure.result != TFERR_CANCELLED) throw;
    // The user has canceled the import. The current page is still converted, but nothing more is downloaded.
    run.status.ResumeAfterCancel();
  }
  if (!item) return;
  for (const std::string& link : FindMenuLinks(flt::ReadFileStart(item->file).value_or("")))
    anchors.QueueMenuLink(*address, link);
  run.retrieval.RemoveFile(*item);
}

// Counts the items of lists that are numbered in descending order.
class ItemCounter {
 public:
  // A counted list puts a pointer to its map entry on the stack, which stays valid when the map
  // grows. If a plain list of three items is inside a reversed list of two, the inner items find a
  // null pointer, so the count is 2.
  void ProcessTag(const Token& tag, size_t tokenIndex, std::unordered_map<size_t, int32_t>& counts) {
    if (tag.element == kItem && tag.IsStart() && !openLists_.empty() && openLists_.back()) {
      ++*openLists_.back();
    } else if (tag.element == kList || tag.element == kOrderedList) {
      if (tag.IsStart())
        openLists_.push_back(tag.HasAttr("reversed") ? &counts[tokenIndex] : nullptr);
      else if (!openLists_.empty())
        openLists_.pop_back();
    }
  }

 private:
  std::vector<int32_t*> openLists_;  // the count of each open list; null if it isn't needed
};

}  // namespace

PagePrescan ScanPage(Run& run, CUrl& document, std::string_view page) {
  PagePrescan scan{MainContentDetector(page), Anchors(run.flow, run.urls, run.site, document)};
  Anchors& anchors = scan.anchors;
  document.anchorChecksums = scan.survey.TakeAnchorChecksums();
  run.site.AddReferences(document.address, scan.survey.TakeRootReferences());

  VisibleTokens tokens(page);
  bool isInTitle = false;
  ItemCounter itemCounter;
  for (size_t number = 0; const Token* token = tokens.Next(); ++number) {
    const MainContentDetector::Part part = scan.survey.GetPart(number);
    if (token->kind == Token::kText)
      scan.hasText |= part == MainContentDetector::kText && !isInTitle &&
                      !std::ranges::all_of(token->text, SeparatesWords);
    if (token->element == kTitle) isInTitle = token->IsStart();
    if (part == MainContentDetector::kText) itemCounter.ProcessTag(*token, number, scan.reversedLists);
    if (token->IsStart() && common::EqualIgnoringAsciiCase(token->name, "script")) {
      scan.hasScripts = true;
      if (run.options.followLinks)
        QueueMenuLinks(run, document, anchors, token->SearchForAttr("src").value_or(""));
    }
    const bool isFrame = token->element == kFrame && part != MainContentDetector::kHidden;
    const auto reference = token->IsStart() ? token->SearchForAttr(isFrame ? "src" : "href") : std::nullopt;
    // This precedes the check for a reference, because such a tag normally has no `href`. A later
    // redirect replaces an earlier one, and a tag without a target changes nothing.
    if (token->element == kMeta)
      scan.redirectTarget = FindRedirectTarget(*token).value_or(scan.redirectTarget);
    if (!reference) continue;
    if (token->element == kBase) anchors.SetBaseAddress(*reference);
    if (run.options.followLinks && common::EqualIgnoringAsciiCase(token->name, "link"))
      anchors.AddRelation(token->SearchForAttr("rel"), *reference);
    if (isFrame) anchors.QueueFrame(*reference);
    // Areas of image maps are queued even if links aren't followed.
    if (token->element == kArea || (run.options.followLinks && IsLinkToFollow(*token)))
      anchors.QueueLink(*reference);
  }
  // A redirect counts only on a page without text of its own.
  if (scan.hasText) scan.redirectTarget.clear();
  if (!scan.redirectTarget.empty() && run.options.followLinks) anchors.QueueLink(scan.redirectTarget);
  return scan;
}

}  // namespace html
