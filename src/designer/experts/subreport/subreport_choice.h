// What the user makes a new subreport of, apart from any window, and how the report expert makes one.
#pragma once
#include "designer/experts/subreport/import_subreport.h"
#include "designer/experts/subreport/links_page.h"
#include "platform/com/variant.h"

namespace vr {

class ReportExpertInfo;

enum class SubreportSource : uint8_t { Designer, File, Created };

// The host's project: its report designers, and the collection of its components.
struct HostDesigners {
  HostDesigners() = default;
  // The first is an array of designers. One that is empty or missing has none.
  HostDesigners(const VARIANT& designers, IDispatch* components);

  std::vector<ComPtr<IDispatch>> designers;
  ComPtr<IDispatch> components;
};

// The subreports that are opened and made on the way go with it, but for the one that was placed.
class SubreportChoice {
 public:
  SubreportChoice(RDReportDocument& container, HostDesigners);
  ~SubreportChoice();

  RDReportDocument& container;
  const HostDesigners host;
  SubreportSource source;
  int designer = 0;  // its number
  std::string file, name;
  bool onDemand = false;

  // The subreport of the chosen source. Null: it is yet to be opened or made.
  RDReportDocument* GetSubreportDocument() const;
  // Opens the chosen file, or what the chosen designer holds. A subreport that is open already stays.
  ErrorCode Open();
  bool IsOpen() const;  // The file may be gone since.
  // Takes a new subreport from the report expert, in place of the one before. After a failure there is none.
  ErrorCode TakeCreated(RDReportDocument&);
  // A subreport that stands in the report already, and that the report expert changes. It stays there.
  void TakePlaced(const RDSubreportObject&);
  bool IsPlaced() const;
  // Closes the subreport that was not chosen, and gives the chosen one its name, unless it is placed already.
  void Finish();
  void NamePlaced();  // when the report's expert has finished, so that the user can still cancel before
  void Discard();     // There is to be no new subreport.
  // How the report expert is to change the placed one when that of the report around it has finished. Null:
  // it stays as it is.
  std::unique_ptr<ReportExpertInfo> changes;

  EditedSubreportLinks& GetLinks();  // of the present subreport; those of another one are forgotten
  void ForgetOtherLinks();
  // The command that links the object which shows the subreport by now. Null: there are no links.
  std::unique_ptr<QMCommand> TakeLinksCommand(RDSubreportObject&);

 private:
  struct Origin {
    SubreportSource source;
    std::string file;
    int designer;
    bool operator==(const Origin&) const = default;
  };
  Origin chosenOrigin() const;
  void close(UnplacedSubreport&);

  UnplacedSubreport opened_{container}, made_{container};
  std::optional<Origin> openedFrom_;
  EditedSubreportLinks links_;
};

// The report expert makes a subreport of the choice's name, or changes the one that it has made, and hands it
// to TakeCreated. A placed one changes only later: see `changes`. A user who cancels changes nothing.
ErrorCode runSubreportExpert(CWnd* parent, SubreportChoice&);

}  // namespace vr
