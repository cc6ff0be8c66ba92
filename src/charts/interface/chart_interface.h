// All that the report does with the chart engine goes through this class. A report's document has one:
// RDReportDocument::GetChartInterface.
//
// The interface keeps no chart. All that is said of "the graph" means the current one, which the caller sets
// first: usually the graph of a style. Without the engine's library there are no graphs. Then all of this
// does nothing, and answers null, false or error::notSupported.
#pragma once
#include <array>
#include <memory>
#include <optional>
#include <string>

#include "charts/chart/chart_style_settings.h"
#include "charts/interface/chart_bridge_api.h"
#include "charts/values/analysis_grid.h"
#include "framework/base/error.h"
#include "framework/base/ref.h"

namespace vr {

class CDC;
class CWnd;
class DSChartInstance;
class QMDocBase;
class QMDrawContext;
class QMTLVFile;
class RDChartObject;
class RDChartStyle;
class RDValueGridDefinitionBase;

enum class ChartDialog : int32_t {
  DataAnalyzer,
  TypesOfSameKind,
  Types,
  Options,
  Formatting,
  SeriesOptions,
  GridAndScale,
  ViewingAngle,
  Titles,
};

class DSChartInterface : public std::enable_shared_from_this<DSChartInterface> {
 public:
  DSChartInterface();
  DSChartInterface(const DSChartInterface&) = delete;
  ~DSChartInterface();
  void Initialize();  // Loads the engine and its dialogs. Tells the user if there is none.

  // ---- Graphs. They belong to styles: charts/interface/chart_graph.h.
  ChartGraph* NewGraph();  // The new graph becomes the current one.
  ChartGraph* CloneGraph(ChartGraph*);
  void FreeGraph(ChartGraph*);
  ChartGraph* GetGraph() const { return graph_; }
  void SetGraph(ChartGraph* graph) { graph_ = graph; }

  // ---- Stored graphs: compressed in the document's stream "CHART" of that number. `packed` ones are
  // deflated, as they are saved here; others are imploded.
  static constexpr char kGraphStream[] = "CHART";
  ErrorCode SaveStoredGraph(QMDocBase&, uint32_t number, bool olderFormat);
  bool LoadStoredGraph(QMDocBase&, uint32_t number, bool packed);  // After false the graph is as it was.
  // Saves and loads the bytes of a graph file, which need no engine.
  static ErrorCode SaveGraphFile(QMDocBase&, uint32_t number, std::string bytes);
  static bool LoadGraphFile(QMDocBase&, uint32_t number, bool packed, std::string& bytes);
  // The bytes of a graph file.
  ErrorCode WriteGraph(std::string& bytes, bool olderFormat = false);
  bool ReadGraph(std::string_view bytes);
  // Reads the next records, in which a report from before version 5 has a graph file of that size. Answers
  // error::invalidTlvRecord if there are none, or if the engine does not know the graph.
  ErrorCode LoadGraphFromRecord(uint32_t size, QMTLVFile& source);
  // The look that all charts of such a type begin with.
  bool LoadTemplate(ChartTypes, VRGraphColor);

  // ---- The data
  // The drawing whose values the graph shows, and whose points are found. Null only lets go of the last one.
  ErrorCode SetData(DSChartInstance*);
  ErrorCode SetDataFromChartObject(const RDChartObject&);  // Shows its sample values.
  // Whether one condition, or one value, splits the data.
  static bool IsSingleBreakdown(const RDValueGridDefinitionBase&);
  // First series, first group, last series, last group, as in chart_engine_api.h; all 0 shows everything.
  void SetDataRange(const std::array<int16_t, 4>&);
  std::array<int16_t, 4> GetDataRange();

  // ---- The look
  void ApplyChartStyle(const ChartStyleSettings&);
  void ReadChartStyle(ChartStyleSettings&);
  bool SetChartType(ChartTypes);  // False for a type that no graph stands for.
  ChartTypes GetChartType();
  void ApplyTitles(const ChartStyleSettings&);  // As the style has them. Only tests call it.
  // Shows all titles, and names the bound drawing's group in the subtitle.
  void ApplyInstanceTitles(const ChartStyleSettings&);
  void ApplyElementFonts(const ChartStyleSettings&);
  void ReadElementFonts(ChartStyleSettings&);
  void SetElementFont(ChartObject, const LOGFONT&);
  void GetElementFont(ChartObject, LOGFONT&);
  // After the type or the data have changed: says whether series and groups are exchanged, and which of them
  // the colours and the legend tell apart. The argument is what IsSingleBreakdown answers.
  void ApplyDataLayout(bool singleBreakdown);
  void ApplyLegendSettings();  // The legend of a pie shows names if it would be empty without them.
  void SetShowLegend(bool);
  void SetMarkerSize(int32_t width);  // hundredths of a point
  int32_t GetMarkerSize();
  void SetMarkerShape(VRMarkerShape);
  VRMarkerShape GetMarkerShape();

  // ---- Drawing. Rectangles and points are twips, but for an export. An empty rectangle shows nothing.
  void Draw(QMDrawContext&, const Rect&);
  // Lays it out without drawing. With `keepFrame` the attribute PlotFrame stays as it was if the plot has got
  // another size.
  void Measure(QMDrawContext&, const Rect&, bool keepFrame);
  // The same in a context that is no screen. Only tests call it: exports get the drawings of pages.
  bool DrawForExport(CDC&, const Rect& pixels);
  // Has the engine place titles and legend anew. Ours has only the legend to place.
  void PlaceDefaultElements(QMDrawContext&, const Rect&, ChartLegendPosition);
  // Tells the engine that the data axis has another title. Ours places it at each drawing anyway.
  void FixAxisTitle(QMDrawContext&, const Rect&, const ChartStyleSettings&);

  // ---- What stands at a point of the bound drawing, which is laid out in the rectangle first
  struct Cell {  // of its value grid
    size_t group = 0;
    std::optional<size_t> series;  // none if the group says it all
  };
  std::optional<Cell> HitTestTooltip(QMDrawContext&, Point, const Rect&);
  // "Group: Series : 12.5". False if no value stands there; then the text is "Chart".
  bool GetTooltipText(QMDrawContext&, Point, const Rect&, std::string& text);
  ChartElement HitTestElement(Point pixels);  // of the last drawing
  // The elements that the engine's dialogs begin with. Only tests select any.
  void ClearSelection();
  void SelectElement(ChartElement&);  // The element becomes empty if the graph has none such.

  // The style as the user has changed it; null if he cancels. The given one stays as it is.
  Ref<RDChartStyle> ShowOptionsDialog(ChartDialog, CWnd* parent, RDChartStyle&);

 private:
  // What is left of a bound drawing, which may go meanwhile.
  struct Bound {
    Ref<const DSAnalysisGrid> grid;
    uint32_t style = 0;                     // the id of its style
    std::optional<std::string> groupTitle;  // "For USA": the subtitle unless the style has one of its own
    std::array<int16_t, 4> dataRange{};
    bool findsCells = false;    // The grid's cells are groups of the report: HitTestTooltip leads there.
    bool splitsSeries = false;  // The series are those of a second condition.
  };

  void load(const DSAnalysisGrid&, const ChartStyleSettings&, bool isSample);
  void setDataSize(size_t series, size_t groups);
  void detachSlice(const DSAnalysisGrid&, VRSliceDetachment);
  std::string makeSubtitle(const ChartStyleSettings&) const;
  void setTitles(const ChartStyleSettings&, const std::string& subtitle);
  void readTitles(ChartStyleSettings&);
  void setTarget(QMDrawContext&, const Rect&);
  ChartElement cellOf(ChartElement) const;

  ChartGraph* graph_ = nullptr;
  ChartGraph* edited_ = nullptr;               // A dialog is changing it, also its titles.
  std::optional<std::string> editedSubtitle_;  // as the dialog began with it
  Bound bound_;
  std::optional<chartBridge::EngineUse> engine_;  // none without the engine
  const uint32_t number_;                         // by which graphs know it
  ChartSelection* selection_ = nullptr;
  ChartDrawing* drawing_ = nullptr;
};

}  // namespace vr
