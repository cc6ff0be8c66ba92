// A map control with the rows of a test, as a client drives it.
#pragma once
#include <map>

#include "charts/maps/map_client.h"
#include "platform/com/connection.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "support/test_pch.h"

// The region is field 1 and values[0] is field 2. A row needs a value for each field given to
// TestMap, since OnRequestData does not check.
struct TestRow {
  std::string region;
  std::vector<double> values;
};

// Owns the control and also receives its events. The constructor connects the two, describes the
// fields and binds the rows, which the control then asks for through OnRequestData. Names without
// a region and the choice of a layer come back through the other two handlers.
class TestMap : vr::MapEvents {
 public:
  // The unnamed field for the region is added first, which makes it field 1; the numeric fields
  // follow from 2 on.
  explicit TestMap(std::vector<TestRow> rows, std::vector<std::string> fields = {"Sales"})
      : rows_(std::move(rows)) {
    using namespace vr::mapControl;
    Keep();
    uint32_t cookie;
    REQUIRE(succeeded(vr::advise(control.get(), kEvents, static_cast<vr::IDispatch*>(this), &cookie)));
    fields_.call(FieldList::Add, {"", "", int16_t(Single), vr::Variant::missing()});
    for (const std::string& field : fields)
      fields_.call(FieldList::Add, {field, field, int32_t(Sum), int32_t(Numeric)});
    bind();
  }

  // May be called again after a change to otherNames or wantedLayer: it adds another dataset and
  // points dataset and layer to it. The list of unmatched names starts afresh, so it tells of the
  // latest binding only.
  void bind() {
    using namespace vr::mapControl;
    const vr::Variant omitted = vr::Variant::missing();
    unmatched.clear();
    dataset = control.object<Datasets>(Control::Datasets)
                  .object<Dataset>(Datasets::Add,
                                   {kAsksForRows, "", "Rows", 1, omitted, omitted, fields_, omitted});
    layer = dataset.object<Layer>(Dataset::Layer);
    control.put(Control::Bounds, layer.object<Rectangle>(Layer::Bounds));
  }
  vr::MapObject<vr::mapControl::Theme> addTheme(vr::mapControl::ThemeKind kind, int32_t fields = 1) {
    using namespace vr::mapControl;
    const auto shown = vr::createMapObject<FieldList>(kFieldList);
    // Field 1 is the region, so the values start at 2: two fields give 2 and 3.
    for (int32_t i = 0; i < fields; ++i)
      shown.call(FieldList::Add, {i + 2, "", int16_t(Single), vr::Variant::missing()});
    const vr::Variant omitted = vr::Variant::missing();
    return dataset.object<Themes>(Dataset::Themes)
        .object<Theme>(Themes::Add, {int32_t(kind), shown, omitted, omitted});
  }

  std::vector<std::string> layers() const {
    std::vector<std::string> names;
    for (const auto& shown : vr::itemsOf<vr::mapControl::Layer>(
             control.object<vr::mapControl::Layers>(vr::mapControl::Control::Layers)))
      names.push_back(shown.text(vr::mapControl::Layer::Name));
    return names;
  }
  // The number of a region that has data; 0 when it has none.
  int32_t keyOf(const std::string& region) const {
    using vr::mapControl::Dataset;
    // Rows count from 1, which leaves 0 free for "none".
    const auto rows = int32_t(dataset.number(Dataset::RowCount));
    for (int32_t row = 1; row <= rows; ++row)
      if (dataset.text(Dataset::Value, {row, 1}) == region) return row;
    return 0;
  }
  // What the window shows at a place.
  vr::Color colourAt(double metresX, double metresY) {
    using namespace vr::mapControl;
    const auto place = control.object<MapPoint>(Control::ConvertPoint, {metresX, metresY, int16_t(ToWindow)});
    const int x = int(place.number(MapPoint::X)), y = int(place.number(MapPoint::Y));
    // The map is printed anew for each call, so the colour follows the latest changes to the
    // control.
    return picture().GetPixel({x, y});
  }
  vr::CDC picture() {
    // The size is needed in hundredths of a millimetre, at 96 pixels to an inch: 600 * 2540 / 96 =
    // 15875.
    constexpr int32_t kPixels = 600, kHundredths = kPixels * 2540 / 96;
    vr::CDC dc = vr::CDC::onBitmap(std::make_shared<vr::Bitmap>(kPixels, kPixels));
    control.call(vr::mapControl::Control::PrintMap, {int32_t(dc.handle()), 0, 0, kHundredths, kHundredths});
    return dc;
  }

  vr::MapObject<vr::mapControl::Control> control =
      vr::createMapObject<vr::mapControl::Control>(vr::mapControl::kControl);
  vr::MapObject<vr::mapControl::Dataset> dataset;
  vr::MapObject<vr::mapControl::Layer> layer;
  std::vector<std::string> unmatched;
  std::map<std::string, std::string> otherNames;  // which the client puts in the place of unmatched ones
  std::string wantedLayer;                        // empty: the one that has most of the rows

 private:
  bool OnRequestData(int32_t row, int16_t field, vr::Variant& value) override {
    // Rows count from 1, and false tells that there are no more: with two rows, row 3 is refused.
    if (size_t(row) > rows_.size()) return false;
    const TestRow& asked = rows_[size_t(row) - 1];
    value = field == 1 ? vr::Variant(asked.region) : vr::Variant(asked.values[size_t(field) - 2]);
    return true;
  }
  void OnDataMismatch(int32_t, vr::Variant& region) override {
    // The name is noted before it is replaced, so unmatched keeps what the row said. Writing to
    // region is what hands the other name to the control.
    unmatched.push_back(region.text());
    if (otherNames.contains(region.text())) region = otherNames[region.text()];
  }
  int16_t OnResolveDataBind(const std::vector<vr::MapObject<vr::mapControl::Match>>& matches) override {
    using vr::mapControl::Match;
    // The wanted layer beats any other, whatever its share of matched rows; otherwise the higher
    // percentage wins, and the first of equals. The answer counts from 1: shares of 40 and 90 give
    // 2.
    const auto isWorse = [&](const auto& a, const auto& b) {
      if (a.text(Match::Name) == wantedLayer || b.text(Match::Name) == wantedLayer)
        return b.text(Match::Name) == wantedLayer;
      return a.number(Match::Percent) < b.number(Match::Percent);
    };
    return int16_t(std::max_element(matches.begin(), matches.end(), isWorse) - matches.begin() + 1);
  }

  std::vector<TestRow> rows_;
  vr::MapObject<vr::mapControl::FieldList> fields_ =
      vr::createMapObject<vr::mapControl::FieldList>(vr::mapControl::kFieldList);
};
