// The designer's "Find" dialog.
#pragma once
#include <string>

namespace vr {

class CWnd;

// What its buttons do. Upper and lower case and whole words count as GetRecentStringList() says.
class DesignerSearch {
 public:
  virtual ~DesignerSearch() = default;
  virtual void FindNext(CWnd& dialog, const std::string& text, bool down) = 0;
  virtual void MarkAll(CWnd& dialog, const std::string& text) = 0;
};

// Stays open until the user closes it, and keeps what he has searched for.
void runFindDialog(CWnd* parent, DesignerSearch&);

}  // namespace vr
