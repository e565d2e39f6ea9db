// The link targets (anchors) in one document, and the targets of its links. In the infobase, each anchor
// becomes a destination, which is a named position. Its name is made from the document's ID: "#ID" is the
// start of the document, and "ID#name" an anchor in it. If a link leads to an anchor that doesn't exist, it
// leads to the start of the page instead, as in a browser.
#pragma once

#include <optional>
#include <string>
#include <unordered_set>

#include "filters/html/reading/saved_page_link_resolver.h"
#include "filters/html/text/buffered_text_writer.h"
#include "filters/html/web/url_manager.h"

namespace html {

// Converts an anchor name to the form in which names are compared. Names are percent-encoded in links, and on
// many pages also in the anchors themselves.
std::string NormalizeAnchorName(std::string_view name);

class Anchors {
 public:
  Anchors(BufferedTextWriter& flow, CUrlManager& urls, SavedPageLinkResolver& site, CUrl& document)
      : flow_(flow), urls_(urls), site_(site), document_(document), base_(document.address) {}

  // Call these functions before the first word of the page is written, so that the targets of all its links
  // are known in time.
  void SetBaseAddress(std::string_view reference);
  void QueueLink(std::string_view reference);
  void QueueFrame(std::string_view reference);
  // Stores the address of the next page or of the parent page in a manual. `relation` is the "rel" attribute
  // of a LINK element, which says whether the address is one of them. Ignores addresses on other servers. If
  // this is called several times, the last address is used: manuals made with LaTeX2HTML first name the next
  // section of the same level, and then the page that really follows.
  void AddRelation(const std::optional<std::string>& relation, std::string_view reference);
  // Returns the address of a script if it contains the data of a menu (see `IsMenuData`), otherwise nullopt.
  std::optional<Url> FindMenuScript(std::string_view script) const;
  void QueueMenuLink(const Url& menuScript, std::string_view reference);

  // Adds a destination for the start of the document, and one for each anchor that earlier links refer to but
  // that the document doesn't have. The document's anchors must already be known.
  void AddStartDestination();
  // Adds an anchor at the current position. If the document uses the same name several times, only the first
  // anchor is added.
  void AddAnchor(std::string_view name);

  static bool IsInDocument(std::string_view reference);
  // Returns a jump (a link within the infobase) if the target document is imported into the same infobase,
  // and otherwise a web link. Returns nullopt if `reference` isn't an address.
  std::optional<Link> ResolveLink(std::string_view reference);
  // Reports whether the target was queued for import, but left out later.
  bool IsTargetMissing(std::string_view reference) const;
  // Returns the complete address of a picture. Returns nullopt if `reference` isn't an address, or if this
  // document may not include the picture. A page on disk can include pictures from the web only if the user
  // allows any host.
  std::optional<Url> FindPicture(std::string_view reference);
  bool HasSkippedPictures() const { return hasSkippedPictures_; }

  static Link MakeJump(const std::string& id, std::string_view name = {});
  static Link MakeWebLink(const Url& address);

 private:
  std::optional<Url> ResolveReference(const Url& base, std::string_view reference,
                                      bool logsMissing = true) const;
  bool MayInclude(const Url& address) const;
  void QueueLink(const Url& base, std::string_view reference, int32_t linkDepth);
  CUrl* Find(const Url& address) const { return MayInclude(address) ? urls_.Find(address) : nullptr; }
  void AddDestination(const std::string& id, std::string_view name);

  BufferedTextWriter& flow_;
  CUrlManager& urls_;
  SavedPageLinkResolver& site_;
  CUrl& document_;
  Url base_;
  std::unordered_set<std::string> addedDestinations_;
  bool hasSkippedPictures_ = false;
};

// Adds a note that says where the document came from.
void AddUrlNote(const flt::CFromFilter& out, BufferedTextWriter& flow, const CUrl& document);

}  // namespace html
