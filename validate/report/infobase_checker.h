// An infobase in which links are tried: one that they lead to, or the one that is validated.
#pragma once

#include <memory>

#include "manager/tav.h"
#include "validate/base/report_writer.h"
#include "validate/report/message_list.h"
#include "validate/report/progress.h"

namespace validate {

class XLinksChk {
 public:
  // `folder` is where the validated infobase or the first source lies.
  XLinksChk(const CFilterWriteLog& report, Progress& progress, std::string folder)
      : report_(report), progress_(progress), folder_(std::move(folder)) {}

  // By the name that links have for it. The report says how it was found, or that it was not.
  bool bSuccessfullOpen(const std::string& name, const std::string& passPhrase = {});
  void ReportInfobaseVersion(std::string_view name) const;

  // Each adds a message when the link leads nowhere.
  bool IsValidJumpDest(const std::string& destination, CFltLogMessageDataList& messages) const;
  bool ObjectExists(const std::string& className, const std::string& name,
                    CFltLogMessageDataList& messages) const;
  // This one tells the number of hits too.
  bool IsValidQueryTry(const std::string& serverText, CFltLogMessageDataList& messages) const;

 private:
  bool TryOpen(const std::string& locator, const std::string& passPhrase);
  bool OpenByTitle(const std::string& title, const std::string& passPhrase);
  void WriteNote(const std::string& text) const;

  const CFilterWriteLog& report_;
  Progress& progress_;
  const std::string folder_;
  std::string openError_;  // why a file that is there can't be opened
  // Closing it ends binder and page too.
  std::unique_ptr<tagTAV, decltype(&Tav_CloseInfobase)> infobase_{nullptr, Tav_CloseInfobase};
  tagTAVBINDER* binder_ = nullptr;
  tagTAVPAGE* page_ = nullptr;
};

}  // namespace validate
