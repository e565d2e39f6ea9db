// The places of one document, and where its links lead. Destinations are named after the documents' IDs:
// "#ID" is a document's start, "ID#name" a place in it. A link to a place that a page lacks leads to its
// start, as in a browser.
#pragma once

#include <optional>
#include <string>
#include <unordered_set>

#include "filters/html/reading/saved_site.h"
#include "filters/html/text/text_flow.h"
#include "filters/html/web/url_manager.h"

namespace html {

// The form in which the names of places are compared: links hold them escaped, and so do many pages.
std::string NormalizeAnchorName(std::string_view name);

class Anchors {
 public:
  Anchors(TextFlow& flow, CUrlManager& urls, SavedSite& site, CUrl& document)
      : flow_(flow), urls_(urls), site_(site), document_(document), base_(document.address) {}

  // These are for before the first word is written, so that each link knows where it arrives.
  void SetBase(std::string_view reference);
  void QueueLink(std::string_view reference);
  void QueueFrame(std::string_view reference);
  // The address of a script that is the data of a menu (`IsMenuData`). None for any other.
  std::optional<Url> FindMenuScript(std::string_view script) const;
  void QueueFromMenu(const Url& menu, std::string_view reference);

  // The document's places must be known. Those that links want and it lacks are here too.
  void AddStartDestination();
  // Only the first of a name counts.
  void AddAnchor(std::string_view name);

  static bool IsInDocument(std::string_view reference);
  // A jump when the document is a source or comes in, else a web link. None for what is no address.
  std::optional<Link> ResolveLink(std::string_view reference);
  // Whether it was queued and has not come.
  bool IsMissing(std::string_view reference) const;
  // None also for what this document may not embed: a page on disk takes pictures from the web only when any
  // host is allowed.
  std::optional<Url> FindPicture(std::string_view reference);
  bool HasSkippedPictures() const { return hasSkippedPictures_; }

  static Link MakeJump(const std::string& id, std::string_view name = {});
  static Link MakeWebLink(const Url& address);

 private:
  std::optional<Url> Resolve(const Url& base, std::string_view reference) const;
  bool MayInclude(const Url& address) const;
  void QueueLink(const Url& base, std::string_view reference, int32_t level);
  CUrl* Find(const Url& address) const { return MayInclude(address) ? urls_.Find(address) : nullptr; }
  void AddDestination(const std::string& id, std::string_view name);

  TextFlow& flow_;
  CUrlManager& urls_;
  SavedSite& site_;
  CUrl& document_;
  Url base_;
  std::unordered_set<std::string> addedDestinations_;
  bool hasSkippedPictures_ = false;
};

// The note that tells where a document came from.
void AddUrlNote(const flt::CFromFilter& out, TextFlow& flow, const CUrl& document);

}  // namespace html
