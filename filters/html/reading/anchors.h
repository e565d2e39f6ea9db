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
std::string NameOfPlace(std::string_view written);

class Anchors {
 public:
  Anchors(TextFlow& flow, CUrlManager& urls, SavedSite& site, CUrl& document)
      : flow_(flow), urls_(urls), site_(site), document_(document), base_(document.address) {}

  // These are for before the first word is written, so that each link knows where it arrives.
  void SetBase(std::string_view reference);
  void Queue(std::string_view reference);
  void QueueFrame(std::string_view reference);
  // The address of a script that is the data of a menu (`IsMenuData`). None for any other.
  std::optional<Url> FindMenu(std::string_view script) const;
  void QueueFromMenu(const Url& menu, std::string_view reference);

  // The document's places must be known. Those that links want and it lacks are here too.
  void MarkStart();
  // Only the first of a name counts.
  void Mark(std::string_view written);

  static bool IsInDocument(std::string_view reference);
  // A jump when the document is a source or comes in, else a web link. None for what is no address.
  std::optional<Link> Follow(std::string_view reference);
  // Whether it was queued and has not come.
  bool IsLost(std::string_view reference) const;
  // None also for what this document may not embed: a page on disk takes pictures from the web only when any
  // host is allowed.
  std::optional<Url> FindPicture(std::string_view reference);
  bool HasLeftOutPictures() const { return hasLeftOutPictures_; }

  static Link JumpTo(const std::string& id, std::string_view name = {});
  static Link WebLinkTo(const Url& address);

 private:
  std::optional<Url> Resolve(const Url& base, std::string_view reference) const;
  bool MayTake(const Url& address) const;
  void Queue(const Url& base, std::string_view reference, int32_t level);
  CUrl* Find(const Url& address) const { return MayTake(address) ? urls_.Find(address) : nullptr; }
  void AddDestination(const std::string& id, std::string_view name);

  TextFlow& flow_;
  CUrlManager& urls_;
  SavedSite& site_;
  CUrl& document_;
  Url base_;
  std::unordered_set<std::string> marked_;
  bool hasLeftOutPictures_ = false;
};

// The note that tells where a document came from.
void AddUrlNote(const flt::CFromFilter& out, TextFlow& flow, const CUrl& document);

}  // namespace html
