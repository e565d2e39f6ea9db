// Dialogs for creating, renaming and configuring variants of filters, chain filters, transforms and steps
#pragma once

#include <optional>
#include <string>

#include "infobase_builder/base/filter_and_build_step_registry.h"

class QWidget;

namespace infobase_builder {

// Returns the framework's name for this type of tool, such as "Chain Filter".
std::string GetToolTypeName(const char* toolType);

// Asks for a name, creates a variant of the tool and shows its options. Returns the variant's key, or nullopt
// if the user cancels.
std::optional<std::string> AddVariant(QWidget* parent, const char* toolType, const Tool& tool,
                                      uint32_t captionId);
void RenameVariant(QWidget* parent, const char* type, const Tool& tool);

// These functions show the dialog of an import or export filter: the first one for a new variant of the
// filter, the second one for the filter itself.
std::optional<std::string> AddFilter(QWidget* parent, const char* type, const Tool& filter);
void ConfigureFilter(QWidget* parent, const char* type, const Tool& filter);
// Lets the user choose the chain filters or transforms that run together with the filter.
void ConfigureAttachedTools(QWidget* parent, const char* type, const Tool& filter, const char* attachedType);

}  // namespace infobase_builder
