// Opens an infobase and checks whether it contains the targets of links. The infobase is either the one that
// the links lead to, or the one that is being validated.
#pragma once

#include <memory>

#include "manager/tav.h"
#include "validate/base/report_writer.h"
#include "validate/link_check/message_list.h"
#include "validate/link_check/progress.h"

namespace validate {

class XLinksChk {
 public:
  // `folder` contains the infobase that is being validated, or the first source.
  XLinksChk(const CFilterWriteLog& report, Progress& progress, std::string folder)
      : report_(report), progress_(progress), folder_(std::move(folder)) {}

  // Opens an infobase. `name` is the path or title that links use for it. The report says how the infobase
  // was found, or that it could not be opened.
  bool bSuccessfullOpen(const std::string& name, const std::string& passPhrase = {});
  void ReportInfobaseVersion(std::string_view infobaseName) const;

  // These functions add a message if the target of the link doesn't exist.
  bool IsValidJumpDest(const std::string& destination, CFltLogMessageDataList& messages) const;
  bool ObjectExists(const std::string& className, const std::string& name,
                    CFltLogMessageDataList& messages) const;
  // Runs a query and adds a message with the number of records that it finds. Returns false if it finds none
  // or fails.
  bool IsValidQueryTry(const std::string& engineQuery, CFltLogMessageDataList& messages) const;

 private:
  bool TryOpen(const std::string& locator, const std::string& passPhrase);
  bool OpenByTitle(const std::string& title, const std::string& passPhrase);
  void WriteReportNote(const std::string& text) const;

  const CFilterWriteLog& report_;
  Progress& progress_;
  const std::string folder_;
  std::string openError_;  // reason why an existing file could not be opened
  // Closing the infobase also closes `binder_` and `page_`.
  std::unique_ptr<tagTAV, decltype(&Tav_CloseInfobase)> infobase_{nullptr, Tav_CloseInfobase};
  tagTAVBINDER* binder_ = nullptr;
  tagTAVPAGE* page_ = nullptr;
};

}  // namespace validate
