// A library without tools. When it is loaded, it creates a file in the current folder, so that a test can
// detect whether the framework has loaded it.
#include <cstdio>

__attribute__((constructor)) static void LeaveMark() {
  if (FILE* mark = fopen("loaded", "w")) fclose(mark);
}
