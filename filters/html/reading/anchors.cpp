/*
 * Turns the references in a page into jumps, web links and picture addresses, and its anchors into
 * named destinations. References are resolved against the page's base address, and `MayInclude`
 * decides which of them can be queued. A link to a page that is still pending leaves its anchor
 * name in that page's `requestedAnchors`, and `AddStartDestination` later creates a destination
 * for it. Jumps and destinations both get their names from `NameDestination`, which is what makes
 * them match.
 */
#include "filters/html/reading/anchors.h"

#include <filesystem>

#include "filters/html/html.enu.h"
#include "filters/html/reading/doxygen_menu.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/page_encoding.h"
#include "filters/html/syntax/tokenizer.h"
#include "platform/code_page.h"

namespace html {
namespace {

constexpr size_t kMaxName = 127;
constexpr uint32_t kNoteWidth = 6480, kNoteHeight = 1440;

std::string NameDestination(const std::string& id, std::string_view name) {
  const std::string own = ToInfobaseName(name);
  if (own.empty()) return '#' + id;
  const std::string whole = id + '#' + own;
  // In an infobase, "Random" and "random" are the same name, but in a page they are two different anchors.
  // Names with uppercase letters therefore get a checksum.
  if (whole.size() <= kMaxName && platform::ToLower(own) == own) return whole;
  // The checksum covers the whole name before it is cut, so long names with the same beginning can
  // still be told apart. "~" and 8 hexadecimal digits take 9 characters, which leaves 118 of the
  // 127 for the ID and the name.
  const uint64_t sum = ComputeTextChecksum(own);
  const std::string checksum = common::FormatPrintf("~%08x", {(sum ^ sum >> 32) & UINT32_MAX});
  return whole.substr(0, kMaxName - checksum.size()) + checksum;
}

std::string ExistingAnchorOrStart(const CUrl& document, const std::string& name) {
  return document.HasAnchor(name) ? name : "";
}

}  // namespace

// Decodes twice, because some links encode a name that is already encoded.
std::string NormalizeAnchorName(std::string_view name) {
  return PercentDecode(PercentDecode(Trim(name)));
}

void Anchors::AddStartDestination() {
  // From now on, `ResolveLink` compares names with the document's anchors instead of adding them
  // to `requestedAnchors`, which is read only below.
  document_.isPending = false;
  AddAnchor("");
  // An earlier link to the missing anchor "x" was already written as a jump to "ID#x". Placing
  // "ID#x" here makes it lead to the start of the page.
  for (const std::string& name : document_.requestedAnchors)
    if (!document_.HasAnchor(name)) AddDestination(document_.id, name);
}

void Anchors::AddAnchor(std::string_view name) {
  AddDestination(document_.id, NormalizeAnchorName(name));
}

void Anchors::AddDestination(const std::string& id, std::string_view name) {
  std::string destination = NameDestination(id, name);
  if (addedDestinations_.insert(platform::ToLower(destination)).second)
    flow_.AddDestination(std::move(destination));
}

void Anchors::SetBaseAddress(std::string_view reference) {
  // Uses the document's own address and not the current base, so a second call isn't relative to
  // the first. A reference that can't be resolved leaves the base unchanged.
  base_ = ResolveReference(document_.address, reference).value_or(base_);
}

bool Anchors::IsInDocument(std::string_view reference) {
  return Trim(reference).starts_with('#');
}

void Anchors::QueueLink(const Url& base, std::string_view reference, int32_t linkDepth) {
  // The last argument is `logsMissing`: a missing file is of no interest if links at this depth
  // aren't followed anyway.
  const std::optional<Url> address =
      IsInDocument(reference) ? std::nullopt
                              : ResolveReference(base, reference, urls_.FollowsLinksAtDepth(linkDepth));
  if (address && MayInclude(*address) && !urls_.FindInOtherRuns(*address)) urls_.AddUrl(*address, linkDepth);
}

void Anchors::QueueLink(std::string_view reference) {
  QueueLink(base_, reference, document_.level + 1);
}

// A frame is part of the page and keeps its level. On a page at level 2, a frame is queued with
// depth 2, but a link with depth 3.
void Anchors::QueueFrame(std::string_view reference) {
  QueueLink(base_, reference, document_.level);
}

void Anchors::AddRelation(const std::optional<std::string>& relation, std::string_view reference) {
  for (const auto& [name, page] : {std::pair("next", &document_.next), std::pair("up", &document_.up)}) {
    if (!HasWord(relation, name)) continue;
    std::optional<Url> address = ResolveReference(base_, reference, false);
    if (address && address->host == document_.address.host) *page = std::move(address);
  }
}

std::optional<Url> Anchors::FindMenuScript(std::string_view script) const {
  const std::optional<Url> address = script.empty() ? std::nullopt : ResolveReference(base_, script, false);
  if (!address || !IsMenuData(address->GetLastSegment())) return std::nullopt;
  const bool isHere = address->scheme == document_.address.scheme && address->host == document_.address.host;
  return isHere && MayInclude(*address) ? address : std::nullopt;
}

// Menu data is relative to the script that contains it, so `base_` isn't used here.
void Anchors::QueueMenuLink(const Url& menuScript, std::string_view reference) {
  QueueLink(menuScript, reference, document_.level + 1);
}

std::optional<Link> Anchors::ResolveLink(std::string_view reference) {
  if (IsInDocument(reference))
    return MakeJump(document_.id,
                    ExistingAnchorOrStart(document_, NormalizeAnchorName(Trim(reference).substr(1))));
  const std::optional<Url> address = ResolveReference(base_, reference, false);
  if (!address) return std::nullopt;
  const std::string name = NormalizeAnchorName(address->fragment.value_or(""));
  const tagFLTDOCUMENT* const other = urls_.FindInOtherRuns(*address);
  // Without destinations in the other document, a jump to an anchor would have no target, so it
  // leads to the start.
  if (other && !other->name.empty()) return MakeJump(other->name, other->hasDestinations ? name : "");
  CUrl* const target = Find(*address);
  if (!target || target->id.empty()) return MakeWebLink(*address);
  if (!target->isPending) return MakeJump(target->id, ExistingAnchorOrStart(*target, name));
  // The anchors of a pending page aren't final yet. The jump therefore uses the name as it is, and
  // the request ensures that `AddStartDestination` provides it.
  target->requestedAnchors.insert(name);
  return MakeJump(target->id, name);
}

bool Anchors::IsTargetMissing(std::string_view reference) const {
  const std::optional<Url> address = ResolveReference(base_, reference);
  const CUrl* const target = address ? Find(*address) : nullptr;
  return target && target->id.empty();
}

std::optional<Url> Anchors::FindPicture(std::string_view reference) {
  std::optional<Url> address = Trim(reference).empty() ? std::nullopt : ResolveReference(base_, reference);
  // The base of a saved page can still be the original address, although the pictures are on disk.
  if (address && document_.address.IsFile() && !address->IsFile()) {
    // Example: the page /save/a.html has a base on the web and refers to "img/b.png". If
    // /save/img/b.png exists, it is used.
    std::optional<Url> saved = document_.address.Resolve(reference);
    std::error_code error;
    if (saved && saved->IsFile() && std::filesystem::exists(saved->GetLocalPath(), error)) return saved;
  }
  // The address holds the picture itself, so nothing has to be retrieved and `MayInclude` isn't
  // asked.
  if (address && address->IsData()) return address;
  if (!address || !MayInclude(*address)) return std::nullopt;
  if (urls_.AllowsAnyHost() || address->IsFile() || !document_.address.IsFile()) return address;
  hasSkippedPictures_ = true;
  return std::nullopt;
}

std::optional<Url> Anchors::ResolveReference(const Url& base, std::string_view reference,
                                             bool logsMissing) const {
  std::optional<Url> address = base.Resolve(reference);
  // In a page on disk, a reference such as "/img/a.png" would mean the root of the disk instead of
  // the root of the saved site, so `site_` looks for the file.
  if (address && base.IsFile() && Url::IsRootRelative(reference))
    address = site_.Find(document_.address, *address, logsMissing);
  if (address) address->CopyCredentials(document_.address);
  return address;
}

// Pages from the web must not include the user's files. No page may include Gopher addresses, because they
// contain the exact bytes that are sent to the server. A page could use them to send commands to other
// servers.
bool Anchors::MayInclude(const Url& address) const {
  return address.CanBeRetrieved() && address.scheme != "gopher" &&
         (!address.IsFile() || document_.address.IsFile());
}

Link Anchors::MakeJump(const std::string& id, std::string_view name) {
  return {TF_JUMP_LINK, NameDestination(id, name)};
}

Link Anchors::MakeWebLink(const Url& address) {
  return {TF_WWW_URL_LINK, ToInfobaseText(address.Text())};
}

void AddUrlNote(const flt::CFromFilter& out, BufferedTextWriter& flow, const CUrl& document) {
  // The same converted text serves as the link's target and as its visible text.
  const std::string address = Anchors::MakeWebLink(document.address).target;
  flow.BeginNote({.title = out.GetString(msg::kUrlInformation), .width = kNoteWidth, .height = kNoteHeight});
  out.SendText(std::string(out.GetString(msg::kBaseUrl)) + ' ');
  out.Send(TF_WWW_URL_LINK, address.c_str(), "Web");
  out.SendText(address);
  out.Send(TF_END_LINK);
  out.Send(TF_END_LINE);
  out.SendText(common::FormatPrintf(out.GetString(msg::kUrlId), {document.id}));
  out.Send(TF_END_LINE);
  out.Send(TF_END_NOTE);
}

}  // namespace html
