// Functions in this folder that are used in the view's command table.
#pragma once

#include <span>

#include "reader/view/command_handler_declaration_macros.h"
#include "reader/view/infobase_view.h"
#include "uikit/commands/command_manager.h"

namespace reader {

// The handlers behind these three tables are private to their source file. A new pane command
// therefore needs a row in its table there, but no declaration here.
std::span<const uikit::CommandRow> Toc_GetCommands();
std::span<const uikit::CommandRow> Hit_GetCommands();
std::span<const uikit::CommandRow> Obj_GetCommands();

// Both return 1 if no view is suitable. TavView_DoProperties returns 0 if the index can't be
// updated.
EXECUTE_PROC(TavView_DoProperties);
EXECUTE_PROC(TavView_DoObjectManager);

EXECUTE_PROC(TavView_DoQueryTool);
UPDATE_PROC(TavView_DoQueryToolUI);
EXECUTE_PROC(TavView_DoQuerySelection);
UPDATE_PROC(TavView_DoQuerySelectionUI);
// This and the advanced query have no update procedure of their own here.
EXECUTE_PROC(TavView_DoNaturalQuery);
EXECUTE_PROC(TavView_DoAdvancedQuery);
EXECUTE_PROC(TavView_DoNumberedTemplate);
// There is no execute procedure of the same name, unlike for the other update procedures here.
UPDATE_PROC(TavView_DoQueryTemplateUI);
EXECUTE_PROC(TavView_DoQueryTemplateDlg);
EXECUTE_PROC(TavView_DoClearQuery);
UPDATE_PROC(TavView_DoClearQueryUI);
EXECUTE_PROC(TavView_DoNextHit);
UPDATE_PROC(TavView_DoNextHitUI);
EXECUTE_PROC(TavView_DoPrevHit);
UPDATE_PROC(TavView_DoPrevHitUI);
EXECUTE_PROC(TavView_DoNextPartitionHit);
UPDATE_PROC(TavView_DoNextPartitionHitUI);
EXECUTE_PROC(TavView_DoPrevPartitionHit);
UPDATE_PROC(TavView_DoPrevPartitionHitUI);
EXECUTE_PROC(TavView_DoTavHelp);
UPDATE_PROC(TavView_DoTavHelpUI);

}  // namespace reader
