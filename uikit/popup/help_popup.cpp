/*
 * Looks up a help topic and shows its text in a popup. ShowTopic removes the previous popup, and
 * Find translates the query and opens the infobase or reuses an open one. ReadInfobase then
 * collects the text through a callback before the new popup is created. Steps that fail leave
 * their message in `error_`. Between calls, the infobase and the binder are either both open or
 * both null.
 */
#include "uikit/popup/help_popup.h"

#include <QLabel>
#include <QToolTip>
#include <algorithm>
#include <filesystem>

#include "platform/desk/desktop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "query/conversion/query_translation_dispatcher.h"

namespace uikit {
namespace {

constexpr size_t kMaxTopicLength = 4096;
constexpr char kCannotShow[] = "Unable to show the requested help topic.\r\n%s";

class Popup : public QLabel {
 public:
  Popup(QWidget* anchor, const QString& text) : QLabel(anchor, Qt::Popup) {
    constexpr int kWidestText = 400, kMargin = 6;
    setWindowTitle("Brixa Help");
    // The click that closes the popup isn't passed on to the widget below it.
    setAttribute(Qt::WA_NoMouseReplay);
    QPalette colors;
    colors.setBrush(QPalette::Window, QToolTip::palette().brush(QPalette::Inactive, QPalette::ToolTipBase));
    colors.setBrush(QPalette::WindowText,
                    QToolTip::palette().brush(QPalette::Inactive, QPalette::ToolTipText));
    setPalette(colors);
    setFrameStyle(QFrame::Box | QFrame::Plain);
    setMargin(kMargin);
    setTextFormat(Qt::PlainText);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    setText(text);
    // Measured before word wrap is turned on, to get the width of the longest line. With a frame
    // of 1 pixel, the limit is 400 + 2 * 7 = 414.
    const int width = std::min(sizeHint().width(), kWidestText + 2 * (kMargin + frameWidth()));
    setWordWrap(true);
    resize(width, heightForWidth(width));
  }

  // Centers the popup below the left edge of the control, but always keeps it on the screen.
  void PlaceNextTo(const ZRECT& anchor, const ZRECT& screen) {
    constexpr int kGap = 4;
    // The outer std::max wins if the popup is larger than the screen, so its top left corner stays
    // visible. For a control at 20 and a width of 200, the result is -80, which becomes 0 if the
    // screen starts there.
    move(std::max(screen.left, std::min(anchor.left - width() / 2, screen.right - width())),
         std::max(screen.top, std::min(anchor.bottom + kGap, screen.bottom - height())));
  }

 protected:
  void keyPressEvent(QKeyEvent*) override { hide(); }
  void mousePressEvent(QMouseEvent*) override { hide(); }
  // Deletion waits for the event loop, because the popup is still handling its own event.
  void hideEvent(QHideEvent*) override { deleteLater(); }
};

int ZRHelp_TXRProc(void* context, uint32_t token, uintptr_t a, uintptr_t b) {
  auto* text = static_cast<std::string*>(context);
  // The text never exceeds the limit, so this can't wrap around. Once the text is full, further
  // tokens add nothing.
  const size_t room = kMaxTopicLength - text->size();
  if (token == TXR_TEXT) text->append(reinterpret_cast<const char*>(a), std::min<size_t>(b, room));
  const bool endsLine =
      token == TXR_RECORD_BREAK || token == TXR_NEW_LINE || token == TXR_END_PARA || token == TXR_PAGE_BREAK;
  if (endsLine && room > 0) *text += '\n';
  return 1;
}

// A locator with a slash is used as it is. A name that isn't in the program's folder is returned
// unchanged, and Find tries to open it in that form.
std::string FindNextToProgram(const std::string& locator) {
  if (locator.find('/') != std::string::npos) return locator;
  const std::filesystem::path folder = std::filesystem::path(platform::GetProgramPath()).parent_path();
  const std::string found = platform::FindFileAnyCase(folder, locator);
  return found.empty() ? locator : (folder / found).string();
}

}  // namespace

CZRHelp::~CZRHelp() {
  desk::Wnd_Destroy(window_);
  Close();
}

bool CZRHelp::ShowTopic(ZWND anchor, uint32_t topic) {
  const char* query = FindString(topic);
  return query ? ShowTopic(anchor, query) : Fail(kCannotShow, "");
}

bool CZRHelp::ShowTopic(ZWND anchor, std::string_view query) {
  // Even a call that fails below removes the previous popup.
  desk::Wnd_Destroy(window_);
  if (!desk::Wnd_Exists(anchor)) return Fail("Unable to create the help window.", "");
  std::string text;
  const bool found = Find(query) && ReadInfobase(&text);
  // Must follow the reading, which needs the open infobase. The popup only uses the copied text.
  if (!keepOpen_) Close();
  if (!found) return false;
  const QString shown = desk::ToQt(text).trimmed();
  // Records that contain only blanks and line ends count as a failure, with the query as the
  // reason.
  if (shown.isEmpty()) return Fail(kCannotShow, query);

  auto* popup = new Popup(desk::Wnd_Widget(anchor), shown);
  popup->PlaceNextTo(desk::Wnd_GetScreenRect(anchor), desk::Desk_WorkAreaOf(anchor));
  popup->show();
  window_ = desk::Wnd_FromWidget(popup);
  return true;
}

ZWND CZRHelp::Window() const {
  // `window_` isn't reset when the popup hides itself, so its visibility is checked here.
  return desk::Wnd_IsVisible(window_) ? window_ : nullptr;
}

bool CZRHelp::Find(std::string_view query) {
  const query::ComponentResult server = query::QueryTranslationDispatcher().Translate(query);
  if (server.code != QUERY_OK) return Fail(kCannotShow, query::FindErrorMessage(server.text));
  // A binder that was kept open only gets the new query, and `page_` stays in use.
  if (binder_)
    return Tav_ChangeQueryA(binder_, server.text.c_str(), nullptr, nullptr) == TAV_OK ||
           Fail(kCannotShow, Tav_GetErrorA());

  tagTAVOPENOPTIONSA options;
  TAV_INIT(options);
  options.access = 1;  // open for reading only
  options.fixedAccess = 1;
  if (Tav_OpenInfobaseA(session_, FindNextToProgram(locator_).c_str(), &options, &infobase_) != TAV_OK) {
    infobase_ = nullptr;
    return Fail("Unable to open the help infobase.\r\n%s", Tav_GetErrorA());
  }
  const char* const page = "[include:[hitrecords][fulltext]]";
  if (Tav_CreateBinderA(infobase_, server.text.c_str(), 1, &page, &page_, &binder_) == TAV_OK) return true;
  // Fetches the error text before Close makes another call to the library.
  Fail("Unable to create a binder for the help infobase.\r\n%s", Tav_GetErrorA());
  Close();
  return false;
}

bool CZRHelp::ReadInfobase(std::string* text) {
  tagTAVCOUNT count;
  TAV_INIT(count);
  // A query without matching records succeeds with an empty text, which ShowTopic then reports.
  if (Tav_GetCount(page_, &count) == TAV_OK &&
      (count.view == 0 || Tav_ReadPageRecordsA(page_, 0, count.view, ZRHelp_TXRProc, text) == TAV_OK))
    return true;
  Fail("Unable to read the text in the infobase.\r\n%s", Tav_GetErrorA());
  return !text->empty();  // if some text has been read before the error, it is shown
}

void CZRHelp::Close() {
  if (infobase_) Tav_CloseInfobase(infobase_);
  infobase_ = nullptr;
  binder_ = nullptr;
  page_ = nullptr;
}

bool CZRHelp::Fail(const char* format, std::string_view reason) {
  error_ = common::FormatPrintf(format, {reason});
  return false;
}

}  // namespace uikit
