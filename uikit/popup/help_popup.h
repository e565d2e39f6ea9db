// Shows a short topic from a help infobase in a small window next to a control. The next click or key press
// closes the window.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"
#include "uikit/dialog/base_dialog.h"

namespace uikit {

class CZRHelp : public TopicViewer {
 public:
  // The constructor doesn't open the infobase. If `infobase` is only a file name, the program's folder is
  // searched for it first.
  CZRHelp(tagTAVSESSION* session, std::string infobase) : session_(session), locator_(std::move(infobase)) {}
  CZRHelp(const CZRHelp&) = delete;
  CZRHelp& operator=(const CZRHelp&) = delete;
  ~CZRHelp() override;

  // Sets whether the infobase stays open after a topic has been shown.
  void SetKeepOpen(bool keep) { keepOpen_ = keep; }

  // Shows the first 4,096 characters of the records that match the query. `query` has the syntax that users
  // type. If that fails, no window is shown, and `GetError` returns the reason.
  bool ShowTopic(ZWND anchor, std::string_view query);
  bool ShowTopic(ZWND anchor, uint32_t topic) override;

  ZWND Window() const;  // null if the popup isn't visible
  const std::string& GetError() const { return error_; }

 private:
  bool Find(std::string_view query);
  bool ReadInfobase(std::string* text);
  void Close();
  bool Fail(const char* format, std::string_view reason);

  tagTAVSESSION* session_;
  std::string locator_;
  tagTAV* infobase_ = nullptr;
  tagTAVBINDER* binder_ = nullptr;
  tagTAVPAGE* page_ = nullptr;
  bool keepOpen_ = false;
  ZWND window_ = nullptr;
  std::string error_ = "The operation completed successfully.";
};

}  // namespace uikit
