// 100 world maps with the countries in the colours of their ranges, each on a page of a PDF. The peer fills
// the same outlines.
#include <QPainter>
#include <QPainterPath>
#include <QPdfWriter>

#include "charts/maps/map_client.h"
#include "compare.h"
#include "drawing_bench.h"
#include "framework/draw/draw_context.h"
#include "framework/print/printer.h"
#include "platform/com/connection.h"
#include "platform/draw/metafile.h"
#include "plugins/map/vrmap/geography.h"

using namespace vr;

namespace {

// Prints a hundred pages of the same world map, each with other sales figures, through the map
// control and through Qt. Sales supplies the figures to both: the control asks for them by events
// while picture builds its dataset, and the peer calls valueOf directly. ours records each map as
// a metafile and plays it on a printer page. peer builds the outlines once and fills them anew on
// each page.
constexpr int kMaps = 100, kCountries = 150, kRanges = 5;
constexpr Size kSize{16000, 7800};  // hundredths of a millimetre
constexpr double kHundredthsAnInch = 2540;

// Every map has other values.
struct Sales : MapEvents {
  // Only a reference, so the geography must outlive this object.
  const maps::Geography& world;
  // Both sides use this as their loop counter, which is how valueOf comes to give new figures for
  // each page.
  int map = 0;
  explicit Sales(const maps::Geography& w) : world(w) { Keep(); }
  // Spreads the values over 0 to 10006. Country 3 on map 2 gives 23757 + 209458 = 233215, which
  // leaves 3054.
  double valueOf(int32_t country) const { return (country * 7919 + map * 104729) % 10007; }

  bool OnRequestData(int32_t row, int16_t field, Variant& value) override {
    // Row kCountries still passes, so the geography needs more features than that.
    if (row > kCountries) return false;
    value = field == 1 ? Variant(world.features[size_t(row)].name) : Variant(valueOf(row));
    return true;
  }
  void OnDataMismatch(int32_t, Variant&) override {}
  int16_t OnResolveDataBind(const std::vector<MapObject<mapControl::Match>>&) override { return 1; }
};

// As a report draws a map: the control prints a metafile, which the page plays.
Metafile picture(const MapObject<mapControl::Control>& control) {
  using namespace mapControl;
  const Variant omitted = Variant::missing();
  const auto fields = createMapObject<FieldList>(kFieldList), shown = createMapObject<FieldList>(kFieldList);
  fields.call(FieldList::Add, {"", "", int16_t(Single), omitted});
  fields.call(FieldList::Add, {"Sales", "Sales", int32_t(Sum), int32_t(Numeric)});
  shown.call(FieldList::Add, {2, "", int16_t(Single), omitted});
  const auto datasets = control.object<Datasets>(mapControl::Control::Datasets);
  // The control is reused for all the maps, so the dataset of the former one has to go first.
  datasets.call(Datasets::RemoveAll);
  const auto dataset = datasets.object<Dataset>(
      Datasets::Add, {kAsksForRows, "", "Sales", 1, omitted, omitted, fields, omitted});
  control.put(mapControl::Control::Bounds,
              dataset.object<Layer>(Dataset::Layer).object<mapControl::Rectangle>(Layer::Bounds));
  const auto theme = dataset.object<Themes>(Dataset::Themes)
                         .object<Theme>(Themes::Add, {int32_t(Ranges), shown, omitted, omitted});
  const auto properties = theme.object<ThemeProperties>(Theme::Properties);
  // The theme sorts the countries into as many ranges as the peer has colours. Only the first and
  // the last range get a colour here, a pale and a dark blue.
  properties.put(ThemeProperties::RangeCount, int16_t(kRanges));
  const auto ranges = itemsOf<Range>(properties.object<Items>(ThemeProperties::RangeList));
  ranges.front().object<Style>(Range::Style).put(Style::RegionColour, int32_t(rgb(240, 245, 255)));
  ranges.back().object<Style>(Range::Style).put(Style::RegionColour, int32_t(rgb(20, 60, 160)));
  // Recorded at twice the size of the map, 32000 by 15600, and fitted to its place when played.
  MetafileRecorder recorder({2 * kSize.cx, 2 * kSize.cy});
  control.call(mapControl::Control::PrintMap,
               {int32_t(recorder.dc().handle()), 0, 0, 2 * kSize.cx, 2 * kSize.cy});
  return recorder.finish();
}

void ours(Sales& sales, const std::string& path) {
  const auto control = createMapObject<mapControl::Control>(mapControl::kControl);
  uint32_t cookie;
  // Connected before the first picture, since the dataset gets its rows from Sales through these
  // events.
  must(control &&
       succeeded(advise(control.get(), mapControl::kEvents, static_cast<IDispatch*>(&sales), &cookie)));
  // Nearly the proportions of kSize, about 2.05 to 1.
  control.call(mapControl::Control::Resize, {1230, 600});
  const auto printer = CreateDefaultPrinter();
  const auto dc = printer->MakeDC();
  QMDrawContext context(*dc);
  must(context.StartDoc("Maps", path));
  // Dots for a hundredth of a millimetre. At 600 dots an inch, the width of 16000 becomes 3779
  // dots.
  const double units = dc->GetDeviceCaps(LOGPIXELSX) / kHundredthsAnInch;
  for (sales.map = 0; sales.map < kMaps; ++sales.map) {
    must(context.StartPage());
    dc->PlayMetafile(picture(control), {0, 0, int32_t(kSize.cx * units), int32_t(kSize.cy * units)});
    must(context.EndPage());
  }
  must(context.EndDoc());
}

void peer(Sales& sales, const std::string& path) {
  QPdfWriter writer(QString::fromStdString(path));
  writer.setPageMargins({});
  // Declared after the writer, so that painting ends before the writer goes.
  QPainter painter(&writer);
  const RectF& bounds = sales.world.bounds;
  // Turns the map's own units into dots, so that the whole world is as wide as kSize.
  const double scale = kSize.cx / kHundredthsAnInch * writer.resolution() / bounds.width();
  std::vector<QPainterPath> countries;
  for (const maps::Feature& feature : sales.world.features) {
    QPainterPath& path = countries.emplace_back();
    // Heights are measured from bounds.bottom, because Qt counts y downwards while a larger y on
    // the map lies further up.
    feature.shape.eachOutline([&](const PointF* points, size_t count) {
      QPolygonF outline;
      for (size_t i = 0; i < count; ++i)
        outline << QPointF((points[i].x - bounds.left) * scale, (bounds.bottom - points[i].y) * scale);
      path.addPolygon(outline);
      path.closeSubpath();
    });
  }
  painter.setPen(QPen(Qt::gray, 1));
  for (sales.map = 0; sales.map < kMaps; ++sales.map) {
    // The writer starts with a page open, so the first map needs no new one.
    if (sales.map) writer.newPage();
    for (size_t i = 0; i < countries.size(); ++i) {
      // Gives 0 to 4: the value 3054 makes 15270 / 10007, which is range 1 and the colour 205,
      // 215, 255.
      const int range = int(sales.valueOf(int32_t(i))) * kRanges / 10007;
      painter.setBrush(QColor(255 - range * 50, 255 - range * 40, 255));
      painter.drawPath(countries[i]);
    }
  }
}

}  // namespace

int main(int argc, char** argv) {
  const DrawingBench bench(argc, argv);
  const auto world = maps::openMap("countries.geojson");
  must(world != nullptr);
  Sales sales(*world);
  compare(
      "maps", "QPdfWriter", [&] { ours(sales, bench / "ours.pdf"); },
      [&] { peer(sales, bench / "peer.pdf"); });
}
