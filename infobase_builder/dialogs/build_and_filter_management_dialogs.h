// The dialogs in which users manage their builds and their variants of tools. Every change is stored
// immediately.
#pragma once

#include "infobase_builder/builds/build.h"

class QWidget;

namespace infobase_builder {

void ConfigureBuilds(QWidget* parent, BuildList& builds);
void ConfigureSteps(QWidget* parent);
void ConfigureFilters(QWidget* parent);

}  // namespace infobase_builder
