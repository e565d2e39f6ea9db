// A short topic of a help infobase in a small window beside a control, until the next click or key.
#pragma once

#include <string>
#include <string_view>

#include "manager/tav.h"
#include "uikit/dialog/zr_dialog.h"

namespace uikit {

class CZRHelp : public TopicViewer {
 public:
  // Nothing is opened yet. A bare name is looked for beside the program first.
  CZRHelp(tagTAVSESSION* session, std::string infobase) : session_(session), locator_(std::move(infobase)) {}
  CZRHelp(const CZRHelp&) = delete;
  CZRHelp& operator=(const CZRHelp&) = delete;
  ~CZRHelp() override;

  // Whether the infobase stays open between topics.
  void SetKeepOpen(bool keep) { keepOpen_ = keep; }

  // Shows the first 4,096 characters of what the query, as a user would type it, finds. After a failure there
  // is no window, and `Error` says why.
  bool ShowTopic(ZWND anchor, std::string_view query);
  bool ShowTopic(ZWND anchor, uint32_t topic) override;

  ZWND Window() const;  // null unless it shows
  const std::string& Error() const { return error_; }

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
