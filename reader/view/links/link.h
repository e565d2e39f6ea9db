// A step that a view takes: a link, a query or a Go To. It holds windows and IDs, never an infobase's handle,
// since the history keeps it for longer than that lives.
#pragma once

#include <memory>
#include <string>

#include "common/link_data.h"
#include "reader/view/links/view_state.h"

namespace reader {

// What answers false has set the current error, which is empty when the user has cancelled.
class CLink {
 public:
  explicit CLink(ZWND view) : source_(view), destination_(view) {}
  virtual ~CLink() = default;

  virtual bool Execute() = 0;
  // Again, in a view that shows the infobase at which it arrived.
  virtual bool Repeat(ZWND view) {
    source_ = destination_ = view;
    return Execute();
  }

  // What the history lists.
  struct Description {
    uint32_t kind;  // a text's number
    std::string target;
  };
  // None for a step that leaves no entry there.
  virtual std::optional<Description> Describe() const { return std::nullopt; }
  // What Go Back would return to, asked before the step; none for one that leaves the view as it is.
  virtual std::optional<CViewState> SaveStateBefore() const { return std::nullopt; }

  ZWND Source() const { return source_; }
  ZWND Destination() const { return destination_; }

 protected:
  ZWND source_, destination_;
};

// Executes it, and enters it in the history and the back-track list as far as it asks for that.
bool TavView_DoLink(const std::shared_ptr<CLink>& link);

// Jump, query and object links, within an infobase and into another.
std::shared_ptr<CLink> MakeInterLink(ZWND view, const common::LinkData& data);
// Web, program, command and data links.
std::shared_ptr<CLink> MakeExternalLink(ZWND view, const common::LinkData& data);

// For the questions and messages of a link: the newest popup, else the view.
ZWND GetDialogOwner(ZWND view);
// False when one stays open; the user knows why.
bool ClosePopups();

}  // namespace reader
