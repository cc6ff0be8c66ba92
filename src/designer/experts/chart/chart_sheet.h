// The Chart Expert: pages that edit the look of one chart and the choice of its data. They write into a style
// of the sheet's own as the user goes along.
//
// It runs as a dialog, or as a child of another expert's page (CreateChild). That one calls Finish when the
// user goes on, and then reads the subject.
#pragma once
#include "charts/chart/chart_style.h"
#include "designer/experts/chart/chart_choice.h"
#include "framework/dialogs/property_sheet.h"

namespace vr {

class RDReportDocument;
class VChartExpertDataPage;

struct ChartExpertSubject {
  // The subject for a new chart. Without a grid, the source has only groups.
  ChartExpertSubject(RDReportDefinition&, ChartSource);
  // The subject for a chart that exists. Its graph stays as it is.
  ChartExpertSubject(RDReportDefinition&, ChartSource, const RDAnalysisObject&, const RDChartStyle&);

  RDReportDefinition& report;
  ChartSource source;
  ChartChoice choice;
  Ref<RDChartStyle> style;
  bool isNew;
};

// What tells two choices of the subject's data apart. Empty: the choice is not complete.
std::string DescribeChartData(const ChartExpertSubject&, const ChartChoice&);

class VChartExpertSheet : public QMPropertySheet {
 public:
  VChartExpertSheet(CWnd* parent, ChartExpertSubject&);
  ~VChartExpertSheet() override;

  // Takes over what the pages show, and settles what follows from it. False: the choice is not complete, or a
  // page refuses a value.
  bool Finish();
  bool IsKindChanged() const;  // Then the style's graph needs the template of its type.

  // ---- For its pages. They show the settings whenever they become active, and write what the user changes.
  RDReportDefinition& report() const { return subject_.report; }
  ChartStyleSettings& settings() const { return subject_.style->settings; }
  const ChartSource& source() const { return subject_.source; }
  ChartChoice& choice() const { return subject_.choice; }
  bool Offers(ValueGridKind) const;  // for the type, and the place
  bool IsComplete() const;
  bool CanFinish() const;  // OK is enabled then.

  void ChooseLayout(ValueGridKind);  // one that is offered
  void OnTypeChanged();              // also after a change of "Automatically set chart options"
  void OnDataChanged();              // also when the page "Data" is shown
  void UpdateTitles();               // makes those anew that nobody has typed
  void PressOk();                    // if it is enabled
  void PressCancel();

 private:
  bool OnInitDialog() override;
  void UpdateControls() override;
  void OnOK() override;

  bool isEmbedded() const;
  void arrangePages();
  bool savePages();  // False: one refuses a value.
  void applyAutomaticOptions();
  bool makeDataFit();  // False: the user wants to change type or data.

  ChartExpertSubject& subject_;
  const ChartTypes initialTypes_;
  const VRGraphColor initialColours_;
  bool dataShown_;
  // Charts of points show only records. Who looks at their types and chooses no records gets his data back.
  std::optional<ValueGridKind> layoutToReturnTo_;
  std::unique_ptr<VChartExpertDataPage> data_;
  std::unique_ptr<QMPropertyPage> type_, axes_, options_, text_;
};

// Gives the style's graph what the expert has settled and no command applies. Without an earlier style the
// chart is new.
void FinishChartStyle(RDChartStyle&, const RDValueGridDefinitionBase&, const RDChartStyle* before,
                      bool kindChanged);

// What the expert has made, for InsertChartCommand and ChartExpertCommand.
struct ChartExpertResult {
  std::unique_ptr<RDValueGridDefinitionBase> data;
  Ref<RDChartStyle> style;
  RDSection* section;  // where the chart goes, or stays
};
// Has the user make a chart, or change the one that is given. A cross-tab or an OLAP grid is proposed as the
// new chart's data. Nothing: he has cancelled, has changed nothing, or was told of a failure.
std::optional<ChartExpertResult> InsertChartWithExpert(CWnd* parent, RDReportDefinition&,
                                                       const RDReportObject* chartOrGrid = nullptr);

}  // namespace vr
