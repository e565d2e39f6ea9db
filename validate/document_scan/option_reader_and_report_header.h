// Reads the options of a validation step, and writes the beginning of the report, which lists them.
#pragma once

#include "validate/base/report_writer.h"

namespace validate {

constexpr char kToFixExtensionOption[] = "OutputBadLinkExt", kItemsSection[] = "CustomizeRpt";

// Reads the options of the current step, and writes the report up to and including the heading "Syntax
// Checking".
WholeData BeginReport(const CFilterWriteLog& report);

}  // namespace validate
