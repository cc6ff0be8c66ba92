// Finds the objects of a report that show a text, for the designer.
#pragma once
#include <vector>

#include "designer/search/find_dialog.h"

namespace vr {

class RDReportDocument;
class RDReportObject;

// The search of the "Find" dialog. It selects nothing: notice 2005 (ChangeFindResult) tells the host which
// objects were found.
class DesignerFind final : public DesignerSearch {
 public:
  // Begins behind the object, or with the whole report.
  explicit DesignerFind(RDReportDocument& report, const RDReportObject* from = nullptr)
      : report_(report), last_(from) {}
  void Run(CWnd* parent) { runFindDialog(parent, *this); }

  // The user is told when nothing is found.
  void FindNext(CWnd& dialog, const std::string& text, bool down) override;
  void MarkAll(CWnd& dialog, const std::string& text) override;

 private:
  std::vector<RDReportObject*> ListObjects() const;  // in reading order
  static bool Matches(RDReportObject&, const std::string& text);
  void Report(CWnd& dialog, const std::string& text, std::vector<RDReportObject*> found);

  RDReportDocument& report_;
  const RDReportObject* last_;  // It may be gone, so it is only compared.
};

}  // namespace vr
