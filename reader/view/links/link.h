// A step from one position to another: following a link, running a query, or Go To. A step stores only
// windows and IDs, no infobase handles, because it stays in the history after the infobase has been closed.
#pragma once

#include <memory>
#include <string>

#include "common/link_data.h"
#include "reader/view/links/view_state.h"

namespace reader {

// Member functions that return false have set the current error, which is empty if the user has canceled.
class CLink {
 public:
  explicit CLink(ZWND view) : source_(view), destination_(view) {}
  virtual ~CLink() = default;

  virtual bool Execute() = 0;
  // Repeats the step in a view that shows the infobase to which the step led.
  virtual bool RepeatInView(ZWND view) {
    source_ = destination_ = view;
    return Execute();
  }

  // The text for this step in the history.
  struct Description {
    uint32_t kind;  // string ID of the type of step, such as "Jump"
    std::string target;
  };
  // Returns nullopt if the step isn't listed in the history.
  virtual std::optional<Description> DescribeForHistory() const { return std::nullopt; }
  // Called before the step. Returns the state that Go Back restores, or nullopt if the step doesn't change
  // the view.
  virtual std::optional<CViewState> SaveStateBefore() const { return std::nullopt; }

  ZWND GetSourceView() const { return source_; }
  ZWND Destination() const { return destination_; }

 protected:
  ZWND source_, destination_;
};

// Executes the step. Adds it to the history if it succeeds and has a description. Adds it to the list for Go
// Back if it has changed the view.
bool TavView_DoLink(const std::shared_ptr<CLink>& link);

// Creates a step for a jump, query or object link, within the infobase or to another one.
std::shared_ptr<CLink> MakeInfobaseLinkStep(ZWND view, const common::LinkData& data);
// Creates a step for a web, program, command or data link.
std::shared_ptr<CLink> MakeExternalLinkStep(ZWND view, const common::LinkData& data);

// Returns the owner for dialogs that a link opens: the topmost popup, or the view if there is none.
ZWND GetDialogOwner(ZWND view);
// Closes all popups. Returns false if a popup remains open, because the user has canceled or has already seen
// an error message.
bool ClosePopups();

}  // namespace reader
