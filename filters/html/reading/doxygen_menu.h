// The menu of a manual that Doxygen has made. Scripts draw it, from a file of plain data:
//   menudata.js     {text:"Classes",url:"annotated.html",children:[
//   navtreedata.js  [ "Classes", "annotated.html", "annotated_dup" ]
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace html {

bool IsMenuData(std::string_view fileName);
// Where the entries lead.
std::vector<std::string> FindMenuLinks(std::string_view data);

}  // namespace html
