// The titles above the hit list's columns: the toolkit's header, which only shows and reports.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/desk/types.h"

namespace controls {

class ColumnHeader {
 public:
  struct Column {
    std::string title;
    int32_t width;
  };
  struct Arrow {
    size_t column;
    bool ascending;
  };
  // What the user does. They last as long as the parent window.
  struct Handlers {
    std::function<void(size_t column)> clicked;
    std::function<void(size_t column, int32_t width)> sized;  // at every step of a drag
  };

  // It is a child of the window, with the number 100, and goes with that.
  ColumnHeader(ZWND parent, Handlers handlers);

  void Set(const std::vector<Column>& columns, std::optional<Arrow> arrow);
  // Across the top of the parent, or hidden.
  void SetVisible(bool isVisible);
  int32_t Height() const { return height_; }  // 0 while it is hidden

 private:
  ZWND parent_, window_;
  int32_t height_ = 0;
};

}  // namespace controls
