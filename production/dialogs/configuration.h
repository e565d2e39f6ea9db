// The dialogs in which the user keeps his builds and his variants of tools. Every change is stored at once.
#pragma once

#include "production/builds/build.h"

class QWidget;

namespace production {

void ConfigureBuilds(QWidget* parent, BuildList& builds);
void ConfigureSteps(QWidget* parent);
void ConfigureFilters(QWidget* parent);

}  // namespace production
