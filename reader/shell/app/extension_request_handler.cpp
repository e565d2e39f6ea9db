/*
 * Answers the requests that extensions send through the variadic function MsgProc. The argument
 * list is wrapped in a Words object, from which the handlers take the arguments one by one in the
 * order in which they were passed. HandleRequest first tries the requests that need no view. For
 * the others it takes the view as the first argument and continues with the table kViewRequests or
 * with the view settings. Closing a view or opening an infobase in an existing view is postponed
 * while an extension is being notified.
 */
#include "reader/shell/app/extension_request_handler.h"

#include <cstdarg>

#include "platform/desk/window.h"
#include "reader/shell/app/settings_api_for_extensions.h"
#include "reader/shell/dialogs/fixed_size_string_conversion.h"
#include "reader/shell/extensions/extension_manager.h"
#include "reader/shell/frame/command_dispatch.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "uikit/commands/command_manager.h"
#include "uikit/error/current_error.h"

namespace reader::shell {
namespace {

// The answer to unknown requests, to missing records and to requests that end with an exception.
// It differs from 0, which means success for some requests and "no" or "none" for others.
constexpr intptr_t kRefused = -1;

// A null pointer becomes 0, so a missing window or object reaches the extension as 0 and not as
// kRefused.
template <class T>
intptr_t ToWord(T* pointer) {
  return reinterpret_cast<intptr_t>(pointer);
}

// The arguments of a request. Each call to `Take` returns the next argument. Don't call it twice in the same
// expression, because the order of the calls would be undefined.
class Words {
 public:
  explicit Words(va_list* list) : list_(list) {}

  template <class T>
  T Take() {
    // Each argument is read as a full word, so the caller has to pass words. Pointers and window
    // handles keep all their bits.
    if constexpr (std::is_pointer_v<T>) {
      return reinterpret_cast<T>(va_arg(*list_, intptr_t));
    } else {
      // Only the lower 32 bits of a number count, whatever the upper half of the word contains. A
      // word of 0x100000000 is therefore 0, or false for a bool, and 0xFFFFFFFF read as int32_t is
      // -1.
      return static_cast<T>(static_cast<int32_t>(va_arg(*list_, intptr_t)));
    }
  }
  // Turns null into an empty string, so handlers that use this don't have to check for null.
  std::string Text() {
    const char* text = Take<const char*>();
    return text ? text : "";
  }

 private:
  // A pointer to the list in MsgProc and not a copy, so that all handlers advance the same list
  // and MsgProc can end it.
  va_list* list_;
};

// For requests whose argument is a pointer to a struct. Calls `use` with this struct and returns 0. If the
// extension has passed null, returns kRefused.
template <class Record, class Use>
intptr_t WithRecord(Words& words, Use use) {
  // The argument is used up even if it is null, so the next call to `Take` still returns the right
  // one.
  Record* record = words.Take<Record*>();
  if (record) use(*record);
  return record ? 0 : kRefused;
}

// Closes the infobase in a view, and also the view's window unless `keepWindow` is true. While an extension
// is being notified, functions of this view can be on the call stack. In this case, the infobase is closed
// after they have returned.
intptr_t Close(ZWND view, bool keepWindow) {
  if (!ExtMgr_IsNotifying()) return TavView_Close(view, keepWindow);
  // The view disappears at once for the user, although its window lives on until the posted
  // request runs.
  if (!keepWindow) ViewSite_HideUntilDestroyed(view);
  Frame_PostRequest([=] {
    // The window can be gone by the time the request runs, for example because it was closed in
    // another way.
    if (desk::Wnd_Exists(view)) TavView_Close(view, keepWindow);
  });
  // Only says that the closing has been scheduled. Whether it succeeds isn't known yet.
  return true;
}

// The last argument decides whether `view` is used. If it is false, a new view is opened and
// returned, or 0 if there is no frame. If it is true, the infobase replaces the one in `view` and
// the answer is a flag. All arguments are taken before this decision, because they can only be
// read in order.
intptr_t Open(Words& words) {
  const auto view = words.Take<ZWND>();
  const std::string locator = words.Text();
  const auto options = words.Take<tagTAVOPENOPTIONSA*>();
  const auto result = words.Take<int32_t*>();
  if (!words.Take<bool>()) return Frame_GetWindow() ? ToWord(TavView_Open(locator, options, result)) : 0;
  if (!IsOpenView(view)) return false;
  if (!ExtMgr_IsNotifying()) return TavView_Open(view, locator, options, result);
  // The request runs after the extension has got its answer, when its options record may no longer
  // exist. The request therefore has its own copy of the record and of the locator. It is mutable
  // because TavView_Open takes a pointer to options that aren't const.
  Frame_PostRequest([=, kept = options ? std::optional(*options) : std::nullopt]() mutable {
    // The view can have been closed in the meantime. Since the extension no longer waits for a
    // result, a failure is shown to the user.
    if (IsOpenView(view) && !TavView_Open(view, locator, kept ? &*kept : nullptr)) Frame_ShowError();
  });
  // `result` is filled now and isn't used by the posted request, because the variable it points to
  // may be gone by then.
  if (result) *result = 0;
  return true;
}

intptr_t Create(Words& words) {
  const std::string path = words.Text();
  const auto options = words.Take<const tagTAVCREATEOPTIONSA*>();
  // Two declarators in one declaration are evaluated from left to right, so the order of these two
  // calls is defined.
  const auto indexPopups = words.Take<bool>(), indexNotes = words.Take<bool>();
  return options && Frame_GetWindow() ? ToWord(TavView_Create(path, *options, indexPopups, indexNotes)) : 0;
}

intptr_t GetVersion(Words& words) {
  // Ignores the results of WithRecord, so an extension can pass null for a part that it doesn't
  // need.
  for (const int32_t part : {PRODUCT_MAJOR, PRODUCT_MINOR})
    WithRecord<int32_t>(words, [=](int32_t& out) { out = part; });
  return 0;
}

intptr_t GetCommandInfo(Words& words) {
  const auto id = words.Take<uint32_t>();
  // Receives the address of the record that the command manager returns, not a copy of the record.
  // If it is null, the answer still tells whether the command exists.
  const auto record = words.Take<const tagZRCMDINFOA**>();
  const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(id, words.Take<void**>());
  if (command && record) *record = command;
  return command != nullptr;
}

intptr_t RegisterCommand(Words& words) {
  const auto command = words.Take<tagZRCMDINFOA*>();
  // An extension that was built with another layout of the record has a different size in `cbSize`
  // and is refused before the other fields are used.
  return command && command->cbSize == sizeof *command
             ? uikit::CmdMgr_RegisterCommand(command, words.Take<void*>())
             : kRefused;
}

// Stops at the first view for which the procedure returns 0, and then answers 0. Views that aren't
// open are skipped without ending the enumeration. The answer is 1 if the procedure is null or has
// accepted all views.
intptr_t EnumViews(Words& words) {
  const auto procedure = words.Take<KxViewProc>();
  const auto user = reinterpret_cast<uintptr_t>(words.Take<void*>());
  return !procedure || std::ranges::all_of(ViewSite_GetViews(), [&](ZWND view) {
    return !IsOpenView(view) || procedure(view, user);
  });
}

intptr_t AddOptionsPage(Words& words) {
  const auto page = words.Take<const tagKXOPTIONSPAGE*>();
  if (!page || !Frame_GetWindow()) return kRefused;
  // A page without a title gets an empty one, so the title is never null.
  GetFrameState().extensionPages.push_back({*page, page->title ? page->title : ""});
  return 0;
}

// Both requests start with the kind of component, and any other kind is refused. The next argument
// is the new name or the buffer for the current one.
intptr_t QueryComponent(int32_t request, Words& words) {
  tagFRAMEPREF& preferences = GetFrameState().settings.preferences;
  const auto which = words.Take<int32_t>();
  if (which != KX_COMPONENT_ADVANCED && which != KX_COMPONENT_NATURAL) return kRefused;
  std::string& name =
      which == KX_COMPONENT_ADVANCED ? preferences.advancedQueryComponent : preferences.naturalQueryComponent;
  // Null or an empty text clears the name. After that, reading it is refused.
  if (request == KXM_SET_QUERY_COMPONENT) return name = words.Text(), 0;
  // The argument is the address of the first character of a buffer, which must have room for
  // TAV_NAME_SIZE characters.
  return name.empty() ? kRefused : WithRecord<char>(words, [&](char& buffer) {
    SetFixedText({&buffer, TAV_NAME_SIZE}, name);
  });
}

// Handles requests that don't refer to a view. Returns nullopt for all other requests.
std::optional<intptr_t> HandleReaderRequest(int32_t request, Words& words) {
  tagFRAME& frame = GetFrameState();
  switch (request) {
    case KXM_GET_SESSION:
      return ToWord(g_pSession);
    case KXM_GET_VERSION:
      return GetVersion(words);
    case KXM_GET_COMMAND_ID:
      return uikit::CmdMgr_GetCommandID(words.Text());
    case KXM_GET_COMMAND_NAME:
      return ToWord(uikit::CmdMgr_GetCommandName(words.Take<uint32_t>()));
    case KXM_GET_COMMAND_INFO:
      return GetCommandInfo(words);
    case KXM_REGISTER_COMMAND:
      return RegisterCommand(words);
    case KXM_UNREGISTER_COMMAND:
      // Here and below, the comma operator turns a call or an assignment into the answer 0.
      return uikit::CmdMgr_UnRegisterCommand(words.Take<uint32_t>()), 0;
    case KXM_CREATE:
      return Create(words);
    case KXM_OPEN:
      return Open(words);
    case KXM_GET_FRAME:
      return ToWord(frame.window);
    case KXM_GET_ACTIVE_VIEW:
      return ToWord(GetActiveInfobaseView());
    case KXM_ENUM_VIEWS:
      return EnumViews(words);
    case KXM_GET_POPUP:
      return ToWord(Popup_GetHwnd());
    case KXM_GET_POPUP_DOCUMENT:
      return ToWord(Popup_GetDocumentHwnd(words.Take<ZWND>()));
    case KXM_GET_ERROR:
      return ToWord(uikit::Brevio_GetError());
    case KXM_SET_ERROR:
      return uikit::Brevio_SetError(words.Text()), 0;
    case KXM_GET_COMMAND_LINE:
      return ToWord(Brevio_GetCmdLine().c_str());
    case KXM_GET_LOCALE:
      return Brevio_GetLocale();
    case KXM_GET_OPTIONS_PAGES:
      return WithRecord<uint32_t>(words, [&](uint32_t& mask) { mask = frame.optionsPages; });
    case KXM_SET_OPTIONS_PAGES:
      return frame.optionsPages = words.Take<uint32_t>(), 0;
    case KXM_GET_CUSTOMIZE_PAGES:
      return WithRecord<uint32_t>(words, [&](uint32_t& mask) { mask = frame.customizePages; });
    case KXM_SET_CUSTOMIZE_PAGES:
      return frame.customizePages = words.Take<uint32_t>(), 0;
    case KXM_ADD_OPTIONS_PAGE:
      return AddOptionsPage(words);
    case KXM_GET_FRAME_SETTINGS:
      return WithRecord<tagKXFRAMESETTINGS>(words, GetFrameSettings);
    case KXM_SET_FRAME_SETTINGS:
      return WithRecord<tagKXFRAMESETTINGS>(words, SetFrameSettings);
    case KXM_SAVE_VIEW_SETTINGS:
      return TavView_SetRegistryCommitState(words.Take<bool>()), 0;
    case KXM_GET_QUERY_COMPONENT:
    case KXM_SET_QUERY_COMPONENT:
      return QueryComponent(request, words);
    default:
      return std::nullopt;
  }
}

intptr_t FollowLink(ZWND view, Words& words) {
  const auto link = words.Take<const tagTAVLINKA*>();
  const auto rect = words.Take<const tagKXRECT*>();
  // Without a link the answer is 0 and the other arguments stay unread. The rectangle is optional,
  // and null gives an empty one.
  return link && TavView_ExecuteLink(view, link,
                                     rect ? ZRECT{rect->left, rect->top, rect->right, rect->bottom} : ZRECT{},
                                     words.Take<bool>());
}

// Answers 0 for success and kRefused for failure, unlike KXM_QUERY, which returns a flag.
intptr_t QueryEx(ZWND view, Words& words) {
  const auto query = words.Take<const tagKXQUERY*>();
  if (!query) return kRefused;
  const QueryType type = MakeQueryType(query->natural, query->checkedBranches);
  return TavView_RunQuery(view, query->text ? query->text : "", type) ? 0 : kRefused;
}

// `Node` is deduced from the function that is passed, so the history and the backtrack can share
// this code.
template <class Node>
intptr_t AddNode(ZWND view, Words& words, bool (*add)(ZWND, Node*)) {
  Node* node = words.Take<Node*>();
  return node && add(view, node);
}

// The function is a template argument, so that each instance is a plain function whose address
// fits into the table.
template <bool (*Call)(ZWND view, int32_t tab, ZWND control)>
intptr_t WithTabAndControl(ZWND view, Words& words) {
  const auto tab = words.Take<int32_t>();
  return Call(view, tab, words.Take<ZWND>());
}

// A row of the table below. `run` is only called for an open view, after the view has been taken
// from the arguments, so it starts with the argument that follows.
struct ViewRequest {
  int32_t request;
  // The result if the view isn't open: 0 if the request returns a window, a pointer or a flag, otherwise -1.
  intptr_t resultIfClosed;
  intptr_t (*run)(ZWND view, Words& words);
};

// clang-format off
constexpr ViewRequest kViewRequests[] = {
    {KXM_QUERY, 0, [](ZWND view, Words& words) -> intptr_t {
       const std::string text = words.Text();
       return TavView_RunQuery(view, text, MakeQueryType(words.Take<bool>(), false));
     }},
    {KXM_QUERY_EX, kRefused, QueryEx},
    {KXM_CLEAR_QUERY, 0, [](ZWND view, Words&) -> intptr_t { return TavView_ClearQuery(view, true); }},
    {KXM_CLOSE, 0, [](ZWND view, Words& words) { return Close(view, words.Take<bool>()); }},
    {KXM_CAN_CLOSE, 0, [](ZWND view, Words&) -> intptr_t { return TavView_CanClose(view, false); }},
    {KXM_GET_INFOBASE, 0, [](ZWND view, Words&) { return ToWord(TavView_GetTav(view)); }},
    {KXM_GET_CONTROL, 0, [](ZWND view, Words& words) { return ToWord(TavView_GetHwnd(view, words.Take<int32_t>())); }},
    {KXM_GET_ACTIVE_CONTROL, 0, [](ZWND view, Words&) { return ToWord(TavView_GetActiveCtl(view, TavView_GetActiveView(view))); }},
    {KXM_SET_ACTIVE_CONTROL, 0, WithTabAndControl<TavView_SetActiveCtl>},
    {KXM_ACTIVATE_CONTROL, 0, [](ZWND view, Words& words) -> intptr_t { return TavView_ActivateCtl(view, words.Take<ZWND>()); }},
    {KXM_IS_CONTROL_VISIBLE, 0, WithTabAndControl<TavView_IsCtlVisible>},
    {KXM_FIND_TAB, kRefused, [](ZWND view, Words& words) -> intptr_t { return TavView_FindView(view, words.Take<int32_t>()); }},
    {KXM_GET_TAB, kRefused, [](ZWND view, Words&) -> intptr_t { return TavView_GetActiveView(view); }},
    {KXM_SET_TAB, kRefused, [](ZWND view, Words& words) -> intptr_t { return TavView_SetActiveView(view, words.Take<int32_t>()), 0; }},
    {KXM_SHOW_TABS, kRefused, [](ZWND view, Words& words) -> intptr_t {
       // Takes the flag in its own statement, because it comes before the number in the argument
       // list.
       const auto show = words.Take<bool>();
       return TavView_ShowTabCtl(view, show, words.Take<int32_t>()), 0;
     }},
    {KXM_SHOW_SCROLL_BAR, kRefused, [](ZWND view, Words& words) -> intptr_t {
       const auto control = words.Take<ZWND>();
       const auto vertical = words.Take<bool>();
       return TavView_ShowScrollBar(view, control, vertical, words.Take<bool>()), 0;
     }},
    {KXM_VIEW_RECORDS, 0, [](ZWND view, Words& words) -> intptr_t { return TavView_ViewRecords(view, words.Take<int32_t>()); }},
    {KXM_CLOSE_POPUPS, 0, [](ZWND view, Words&) -> intptr_t { return TavView_CloseAllPopups(view); }},
    {KXM_FOLLOW_LINK, 0, FollowLink},
    {KXM_IS_WRITEABLE, 0, [](ZWND view, Words&) -> intptr_t { return TavView_IsWriteable(view); }},
    {KXM_ADD_HISTORY, 0, [](ZWND view, Words& words) { return AddNode(view, words, TavView_AddToHistory); }},
    {KXM_ADD_BACKTRACK, 0, [](ZWND view, Words& words) { return AddNode(view, words, TavView_AddToBackTrack); }},
    {KXM_SET_STATUS_TEXT, kRefused, [](ZWND view, Words& words) -> intptr_t {
       // Passes the pointer on as it is, so null stays null here and doesn't become an empty text.
       return TavView_SetExtStatusText(view, words.Take<const char*>()), 0;
     }},
};
// clang-format on

intptr_t HandleRequest(int32_t request, Words& words) {
  // These requests have to come first, because their first argument isn't a view. An answer of
  // kRefused is also final, and only nullopt continues the search.
  if (const std::optional<intptr_t> answer = HandleReaderRequest(request, words)) return *answer;
  const auto known = std::ranges::find(kViewRequests, request, &ViewRequest::request);
  // Refuses unknown requests before reading an argument. The caller may have passed none, and
  // reading one would then be undefined.
  if (known == std::end(kViewRequests) && !IsViewSettingsRequest(request)) return kRefused;
  const auto view = words.Take<ZWND>();
  if (known != std::end(kViewRequests))
    return IsOpenView(view) ? known->run(view, words) : known->resultIfClosed;
  // The argument is taken as a pointer to keep the whole word, since it can be an address. As a
  // number it would be cut to 32 bits.
  return IsOpenView(view) && DoViewSettingsRequest(request, view, ToWord(words.Take<void*>())) ? 0 : kRefused;
}

}  // namespace

intptr_t MsgProc(int32_t request, ...) {
  va_list list;
  va_start(list, request);
  Words words(&list);
  // This value remains the answer if the handler throws.
  intptr_t answer = kRefused;
  // Turns an exception into an error that the extension can query, because it must not travel
  // through the extension's own code.
  try {
    answer = HandleRequest(request, words);
  } catch (const std::exception& failure) {
    uikit::Brevio_SetError(failure.what());
  }
  va_end(list);
  return answer;
}

}  // namespace reader::shell
