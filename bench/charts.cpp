// 1,000 pages of a PDF, each with a chart of 12 groups and 4 series: bars, lines and pies in turn. The peer
// keeps its three charts and gives them new values for each page, as we do.
#include <QApplication>
#include <QBarCategoryAxis>
#include <QBarSeries>
#include <QBarSet>
#include <QChart>
#include <QGraphicsScene>
#include <QLineSeries>
#include <QPainter>
#include <QPdfWriter>
#include <QPieSeries>
#include <QValueAxis>
#include <array>

#include "compare.h"
#include "framework/draw/draw_context.h"
#include "framework/print/printer.h"
#include "plugins/chart/qztsdk80/exports.h"
#include "support/folder.h"

using namespace vr;

namespace {

// A page's kind is its number modulo kKinds, so 1,000 pages make 334 of bars, 333 of lines and 333
// of pies.
constexpr int kPages = 1000, kGroups = 12, kSeries = 4, kKinds = 3;
constexpr double kWidth = 6, kHeight = 4;  // inches
constexpr const char* kTitle = "Sales by Region";
constexpr const char* kMonths[kGroups] = {"January",   "February", "March",    "April",
                                          "May",       "June",     "July",     "August",
                                          "September", "October",  "November", "December"};
constexpr const char* kRegions[kSeries] = {"North", "South", "East", "West"};

// Computed from the indexes alone, so both sides draw the same numbers. The results are even and
// run from 500 to 20,444, never zero or negative, so every slice of a pie has a size. Page 1,
// series 2, group 3: 7919 + 7142 + 6891 = 21,952, modulo 9973 is 2006, doubled and raised by 500
// gives 4512.
double valueOf(int page, int series, int group) {
  return 500 + (page * 7919 + series * 3571 + group * 2297) % 9973 * 2;
}

// ---- Ours

ChartGraph* makeGraph(ChartTypeCode type) {
  // The caller owns the graph and gives it back with FreeGraphPtr. Everything that stays the same
  // from page to page is set here; the values come later.
  ChartGraph* graph = AllocGraphPtr();
  graph->set(chartAttribute::Type, type);
  graph->set(chartAttribute::DataLines, {.majorGridlines = 1});
  graph->set(chartAttribute::MarkersShown, {.value = kMarkersHidden});
  graph->set(chartAttribute::SwapSeriesAndGroups, type.kind == ChartKind::Pie);  // a pie for each region
  ChartDataInfo info;
  // Read, changed and written back, so that whatever else the info holds keeps the graph's own
  // settings.
  GetGraphDataInfo(graph, &info);
  info.series = kSeries;
  info.groups = kGroups;
  SetGraphDataInfo(graph, &info);
  SetGraphTitle(graph, kTitle);
  for (int s = 0; s < kSeries; ++s) SetGraphSeriesLabel(graph, s, kRegions[s]);
  for (int g = 0; g < kGroups; ++g) SetGraphGroupsLabel(graph, g, kMonths[g]);
  return graph;
}

// The graphs, the drawing and the document are made once. Each page then only overwrites the 48
// values of one graph and draws it between StartPage and EndPage.
void ours(const std::string& path) {
  const std::array<ChartGraph*, kKinds> graphs{makeGraph({ChartKind::Bar, int16_t(BarChart::SideBySide)}),
                                               makeGraph({ChartKind::Line, int16_t(LineChart::Regular)}),
                                               makeGraph({ChartKind::Pie, int16_t(PieChart::Pies)})};
  const auto printer = CreateDefaultPrinter();
  const auto dc = printer->MakeDC();
  // The context refers to the device context, which comes from the printer. Declared in this
  // order, they are destroyed in reverse, the user before what it uses.
  QMDrawContext context(*dc);
  must(context.StartDoc("Charts", path));
  ChartDrawing* drawing = AllocDrawEnvPtr(0, 0);
  const ChartPort port{dc->handle(), {}};
  // The six by four inches in device pixels: at 600 dots per inch this would be 3600 by 2400.
  const Rect place{0, 0, int32_t(kWidth * dc->GetDeviceCaps(LOGPIXELSX)),
                   int32_t(kHeight * dc->GetDeviceCaps(LOGPIXELSY))};
  must(DESetPortInfo(drawing, &port, ChartPortMode::Device) == kChartDone);
  must(DESetDestRect(drawing, &place) == kChartDone);
  for (int page = 0; page < kPages; ++page) {
    ChartGraph* graph = graphs[size_t(page % kKinds)];
    for (int s = 0; s < kSeries; ++s)
      for (int g = 0; g < kGroups; ++g) {
        const double value = valueOf(page, s, g);
        _SetGraphRowColData(graph, s, g, &value);
      }
    must(context.StartPage());
    must(DrawTheGraph(drawing, graph, 1, 1, 1) == kChartDone);
    must(context.EndPage());
  }
  must(context.EndDoc());
  // The drawing goes first, while the graphs that it drew still exist.
  FreeDrawEnvPtr(drawing);
  for (ChartGraph* graph : graphs) FreeGraphPtr(graph);
}

// ---- The peer

// A chart in a scene of its own, which paints it.
struct PeerChart {
  // The members are initialized before this body runs, so the chart exists here. Its size is 96
  // units to the inch, 576 by 384, and rendering scales that to the page.
  PeerChart() {
    chart->setTitle(kTitle);
    // An animated chart would move to its new values over time, and the single render after show()
    // would catch it on the way.
    chart->setAnimationOptions(QChart::NoAnimation);
    chart->resize(kWidth * 96, kHeight * 96);
    scene.addItem(chart);
  }
  virtual ~PeerChart() = default;
  // Only puts in the values of the page. The caller must let events run before it renders the
  // scene.
  virtual void show(int page) = 0;
  QGraphicsScene scene;
  QChart* chart = new QChart;  // The scene owns it.
};

// What bars and lines share: one axis of months and one of values. This constructor runs before
// those of the derived charts, so add() finds both axes in the chart.
struct PeerAxes : PeerChart {
  PeerAxes() {
    for (const char* month : kMonths) months->append(month);
    chart->addAxis(months, Qt::AlignBottom);
    chart->addAxis(values, Qt::AlignLeft);
  }
  // The series must be in the chart before an axis can be attached to it; the other way round Qt
  // refuses. The chart also takes ownership of the series.
  void add(QAbstractSeries* series) {
    chart->addSeries(series);
    series->attachAxis(months);
    series->attachAxis(values);
  }
  // Looks for the largest of the page's 48 values and starts the axis at zero. applyNiceNumbers
  // then widens the range to round tick marks, so it must follow setRange.
  void fit(int page) {
    double most = 0;
    for (int s = 0; s < kSeries; ++s)
      for (int g = 0; g < kGroups; ++g) most = std::max(most, valueOf(page, s, g));
    values->setRange(0, most);
    values->applyNiceNumbers();
  }
  QBarCategoryAxis* months = new QBarCategoryAxis;
  QValueAxis* values = new QValueAxis;
};

struct PeerBars : PeerAxes {
  PeerBars() {
    // The series owns its sets and the chart owns the series, so the pointers kept in sets stay
    // valid as long as the chart does.
    auto* all = new QBarSeries;
    for (int s = 0; s < kSeries; ++s) {
      sets[s] = new QBarSet(kRegions[s]);
      // Fills the 12 places with zeros, because show() replaces values by index and needs them to
      // exist.
      for (int g = 0; g < kGroups; ++g) sets[s]->append(0);
      all->append(sets[s]);
    }
    add(all);
  }
  void show(int page) override {
    for (int s = 0; s < kSeries; ++s)
      for (int g = 0; g < kGroups; ++g) sets[s]->replace(g, valueOf(page, s, g));
    fit(page);
  }
  QBarSet* sets[kSeries];
};

struct PeerLines : PeerAxes {
  PeerLines() {
    for (int s = 0; s < kSeries; ++s) {
      lines[s] = new QLineSeries;
      lines[s]->setName(kRegions[s]);
      add(lines[s]);
    }
  }
  void show(int page) override {
    for (int s = 0; s < kSeries; ++s) {
      // All points go in with one replace, so the chart hears of one change per line, not of 12.
      // The x values 0 to 11 are the positions of the months on the category axis.
      QList<QPointF> points;
      for (int g = 0; g < kGroups; ++g) points.append({double(g), valueOf(page, s, g)});
      lines[s]->replace(points);
    }
    fit(page);
  }
  QLineSeries* lines[kSeries];
};

struct PeerPies : PeerChart {
  PeerPies() {
    for (int s = 0; s < kSeries; ++s) {
      pies[s] = new QPieSeries;
      // The 1 only makes the slice; show() sets the real value by the slice's index.
      for (const char* month : kMonths) pies[s]->append(month, 1);
      // The centres lie at .125, .375, .625 and .875 of the width. A size of .225 is less than the
      // .25 between them, so the four pies don't touch.
      pies[s]->setHorizontalPosition((s + .5) / kSeries);
      pies[s]->setPieSize(.9 / kSeries);
      chart->addSeries(pies[s]);
    }
  }
  void show(int page) override {
    for (int s = 0; s < kSeries; ++s)
      for (int g = 0; g < kGroups; ++g) pies[s]->slices()[g]->setValue(valueOf(page, s, g));
  }
  QPieSeries* pies[kSeries];
};

// Works like ours(): the three charts are built once, and each page changes the values of one,
// lets Qt lay it out and renders it.
void peer(const std::string& path) {
  PeerBars bars;
  PeerLines lines;
  PeerPies pies;
  PeerChart* const charts[kKinds] = {&bars, &lines, &pies};
  QPdfWriter writer(QString::fromStdString(path));
  // Without margins the origin of the painter is the corner of the paper.
  writer.setPageMargins({});
  // Declared after the writer, so it is destroyed first and ends the painting while the writer
  // still exists.
  QPainter painter(&writer);
  const QRectF place(0, 0, kWidth * writer.resolution(), kHeight * writer.resolution());
  for (int page = 0; page < kPages; ++page) {
    // The painter's start has already opened the first page, so page 0 needs no new one.
    if (page) writer.newPage();
    PeerChart& chart = *charts[page % kKinds];
    chart.show(page);
    QApplication::processEvents();  // lays it out
    // Chart and place both have the proportions 3 to 2, so keeping the aspect ratio leaves no
    // empty strip.
    chart.scene.render(&painter, place, chart.chart->geometry());
  }
}

}  // namespace

int main(int argc, char** argv) {
  // Qt reads this when the application object is made, so it must be set before.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  const TestFolder folder;
  compare(
      "charts", "Qt Charts", [&] { ours(folder / "ours.pdf"); }, [&] { peer(folder / "peer.pdf"); });
}
