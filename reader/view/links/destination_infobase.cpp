#include "reader/view/links/destination_infobase.h"

#include <algorithm>
#include <filesystem>

#include "common/infobase_locator.h"
#include "dialogs/file_types.enu.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "platform/code_page.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/main_window.h"
#include "platform/path.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/link_navigation.h"
#include "reader/view/links/removable_drives.h"
#include "reader/view/links/strings.enu.h"
#include "reader/view/links/view_state.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using platform::EqualNoCase;

std::string GetPath(std::string_view locator) {
  return std::string(common::SplitUIL(locator).path);
}

std::string GetViewLocator(ZWND view) {
  tagTAV* infobase = TavView_GetTav(view);
  return infobase ? GetLocator(infobase) : "";
}

template <class Test>
ZWND FindView(Test matches) {
  const std::vector<ZWND> views = ViewSite_GetViews();
  const auto found =
      std::ranges::find_if(views, [&](ZWND view) { return TavView_GetTav(view) && matches(view); });
  return found == views.end() ? nullptr : *found;
}

// Returns the infobase title that was stored when the publisher's product was installed. If there is no such
// title, returns the file name.
std::string GetTitleFromRegistry(const std::string& locator) {
  const std::string name(uikit::Tav_SplitUIL(locator).name);
  const std::string title =
      uikit::Key(uikit::KeyRoot::kMachine, "Software\\Brixa\\4\\Server\\TavTitle\\" + name)
          .Read()
          .value_or("");
  return title.empty() ? name : title;
}

// Returns the topmost view that shows the infobase with this ID. If there is none, returns a view of an
// infobase whose title is `locator`, or whose file has the same name as in `locator`, in any folder.
ZWND FindTavView(const tagTAVID& id, const std::string& locator) {
  const auto hasId = [&](ZWND view) { return !IsNone(id) && TavView_GetViewData(view)->infobaseId == id; };
  if (const ZWND same = FindView(hasId)) return same;
  const platform::PathComponents wanted = uikit::Tav_SplitUIL(locator);
  return FindView([&](ZWND view) {
    const std::string shownLocator = GetViewLocator(view);
    const platform::PathComponents shown = uikit::Tav_SplitUIL(shownLocator);
    return EqualNoCase(uikit::Tav_GetTitleA(TavView_GetTav(view)), locator) ||
           (EqualNoCase(shown.name, wanted.name) &&
            (wanted.extension.empty() || EqualNoCase(shown.extension, wanted.extension)));
  });
}

// An infobase that was closed because a link reused its window.
struct ReplacedInfobase {
  std::string book;  // path of the infobase itself or, for a shadow, of its master
  std::string locator;
};

// Contains only the last one for each book.
std::vector<ReplacedInfobase>& GetReplacedInfobases() {
  static auto& infobases = *new std::vector<ReplacedInfobase>;
  return infobases;
}

void RememberReplacedInfobase(ZWND view) {
  const std::string locator = GetViewLocator(view), master = GetMasterLocator(TavView_GetTav(view));
  const std::string book = GetPath(master.empty() ? locator : master);
  std::vector<ReplacedInfobase>& replaced = GetReplacedInfobases();
  std::erase_if(replaced, [&](const ReplacedInfobase& other) { return other.book == book; });
  replaced.push_back({book, locator});
}

// Returns the locator of the user's notes on the book with this path if a link has closed them. Otherwise,
// returns an empty string.
std::string FindReplacedNotes(const std::string& book) {
  std::error_code unknown;
  for (const ReplacedInfobase& infobase : GetReplacedInfobases()) {
    const std::string path = GetPath(infobase.locator);
    if (platform::ArePathsEquivalent(infobase.book, book) && !platform::ArePathsEquivalent(path, book) &&
        std::filesystem::exists(path, unknown))
      return infobase.locator;
  }
  return "";
}

bool AskForDisc(const std::string& locator) {
  const std::string text = uikit::FormatResourceString(msg::kInsertDisc, {GetTitleFromRegistry(locator)});
  return Dlg_MessageBox(nullptr, text, uikit::Brevio_GetTitle(), kBoxOkCancel | kIconInformation) == kIdOk;
}

bool OpenFromDisc(ZWND view, const std::string& locator) {
  const std::string path = FindOnRemovableVolumes(GetPath(locator));
  return !path.empty() && TavView_Open(view, path);
}

std::optional<std::string> BrowseForDestination(ZWND view, const std::string& locator) {
  FileDialog request{.title = uikit::FormatResourceString(msg::kWhereIs, {GetTitleFromRegistry(locator)}),
                     .filters = uikit::ParseFileFilters(uikit::FastString(msg::kFilesToOpen)),
                     .folder = dialogs::ListLinkFolders(TavView_GetTav(view)).front()};
  return Dlg_ChooseFileToOpen(view, &request) ? std::optional(request.path) : std::nullopt;
}

// One attempt to open an infobase, which may involve asking for a disc or a file. The user is asked at most
// once about saving the current infobase.
class Opening {
 public:
  Opening(ZWND view, const tagTAVID& id, bool recycle) : view_(view), id_(id), recycle_(recycle) {}

  // `found` is a view that already shows the infobase, or null.
  ZWND FindOrOpen(ZWND found, const std::string& locator) {
    const ZWND view = TavView_OpenEx(found, locator);
    std::error_code unknown;
    // If the file exists, don't look for it elsewhere. The current error says why it can't be opened.
    return view || result_ != TAV_NOT_FOUND || std::filesystem::exists(GetPath(locator), unknown)
               ? view
               : Seek(locator);
  }

 private:
  ZWND TavView_OpenEx(ZWND found, const std::string& locator) {
    result_ = TAV_OK;
    if (!Popup_CloseAll()) return Canceled();
    if (found) {
      Mdi_Activate(found);
    } else if (!recycle_ || !TavView_GetViewData(view_)) {
      found = TavView_Open(locator, nullptr, &result_);
    } else if (MayReuse() && TavView_Open(view_, locator, nullptr, &result_)) {
      found = view_;
    }
    return WithoutQuery(found);
  }

  ZWND Seek(const std::string& locator) {
    const std::optional<Volume> disc = FindRemovableVolume(GetPath(GetViewLocator(view_)));
    if (disc) {
      const CViewState state = CViewState::SaveWithQuery(view_);
      const std::string current = GetViewLocator(view_);
      if (!MayReuse()) return nullptr;
      // If other views show the same infobase, `MayReuse` hasn't asked the user about saving.
      const bool wasAsked = TavView_GetTavRefCount(TavView_GetViewData(view_)) == 1;
      if (!CloseTavsOnDrive(view_, disc->mountPoint, wasAsked)) return nullptr;
      if (TavView_OpenInterMedia(current, locator)) return WithoutQuery(view_);
      if (!TavView_GetTav(view_)) return Canceled();
      state.Restore(view_);
    }
    const std::optional<std::string> path = BrowseForDestination(view_, locator);
    if (!path) return Canceled();
    if (disc && FindRemovableVolume(disc->mountPoint) != disc) recycle_ = true;
    return TavView_OpenEx(FindView([&](ZWND view) { return IsShowingInfobase(view, id_, *path); }), *path);
  }

  // Asks for the disc with `target` until this infobase can be opened. The view has no infobase at this
  // point. If the user cancels, the previous infobase (`current`) is opened again. If that fails too, the
  // view is closed.
  bool TavView_OpenInterMedia(const std::string& current, const std::string& target) {
    // If the link contains no full path, both infobases are usually in the same folder on the disc.
    const std::string path = std::filesystem::path(platform::GetDir(GetPath(current))) / GetPath(target);
    while (AskForDisc(target)) {
      if (OpenFromDisc(view_, path)) return true;
    }
    while (!TavView_Open(view_, current) && !OpenFromDisc(view_, current)) {
      if (AskForDisc(current)) continue;
      TavView_Close(view_, false);
      break;
    }
    return false;
  }

  bool MayReuse() {
    uikit::Brevio_SetError({});
    if (!mayReuse_ && TavView_CanClose(view_, false)) {
      mayReuse_ = true;
      RememberReplacedInfobase(view_);
    }
    return mayReuse_;
  }

  static ZWND Canceled() {
    uikit::Brevio_SetError({});
    return nullptr;
  }

  static ZWND WithoutQuery(ZWND view) {
    tagTAVVIEW* record = TavView_GetViewData(view);
    if (!record) return nullptr;
    if (Tav_ChangeQueryA(record->binder, "", nullptr, nullptr) == TAV_OK) record->lastQuery.reset();
    ShowAllRecordsIfEmpty(view);
    return view;
  }

  const ZWND view_;
  const tagTAVID id_;
  bool recycle_;
  bool mayReuse_ = false;
  int32_t result_ = TAV_OK;  // the manager library's result code for the last attempt to open an infobase
};

}  // namespace

ZWND OpenDestinationTav(ZWND view, const std::string& locator, const tagTAVID& id, bool reuseView) {
  Opening opening(view, id, reuseView);
  // First, look for the exact file. Editions of a book often have the same file name, and copies even have
  // the same ID.
  const std::string file = dialogs::FindLinkedInfobase(TavView_GetTav(view), locator);
  if (file.empty()) return opening.FindOrOpen(FindTavView(id, locator), locator);
  // Show the user's notes on this infobase if possible. Otherwise, they would seem to be lost, and the user
  // would write new ones into the infobase itself.
  const auto showsNotes = [&](ZWND other) {
    return platform::ArePathsEquivalent(GetPath(GetMasterLocator(TavView_GetTav(other))), file);
  };
  const ZWND shown = FindView([&](ZWND other) {
    return showsNotes(other) || platform::ArePathsEquivalent(GetPath(GetViewLocator(other)), file);
  });
  // After the user has created notes, another window often still shows the infobase without them.
  const bool isWithoutNotes = shown != view && !(shown && showsNotes(shown));
  if (const std::string notes = FindReplacedNotes(file); isWithoutNotes && !notes.empty())
    return opening.FindOrOpen(nullptr, notes);
  if (shown || !uikit::Tav_SplitUIL(locator).extension.empty()) return opening.FindOrOpen(shown, file);
  const std::string namesake = dialogs::FindLinkedInfobase(TavView_GetTav(view), locator + ".sdw");
  return opening.FindOrOpen(nullptr, namesake.empty() ? file : namesake);
}

ZWND ReopenInfobase(ZWND view, const std::string& locator, const tagTAVID& id) {
  const ZWND found = FindView([&](ZWND other) { return IsShowingInfobase(other, id, locator); });
  return Opening(view, id, Frame_GetRecycleView()).FindOrOpen(found, locator);
}

bool IsShowingInfobase(ZWND view, const tagTAVID& id, const std::string& locator) {
  const tagTAVVIEW* record = TavView_GetViewData(view);
  if (!record || !record->infobase) return false;
  const std::string path = GetPath(locator);
  std::error_code ignored;
  return platform::ArePathsEquivalent(GetPath(GetViewLocator(view)), path) ||
         (!std::filesystem::exists(path, ignored) && !IsNone(id) && record->infobaseId == id);
}

}  // namespace reader
