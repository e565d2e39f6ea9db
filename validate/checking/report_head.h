// The options of a validation step, and the head of the report that shows them.
#pragma once

#include "validate/base/report_writer.h"

namespace validate {

constexpr char kToFixExtensionOption[] = "OutputBadLinkExt", kItemsSection[] = "CustomizeRpt";

// Reads the options of the step that runs, and writes the report up to the heading of the syntax messages.
WholeData BeginReport(const CFilterWriteLog& report);

}  // namespace validate
