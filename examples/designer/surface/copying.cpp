#include "designer/surface/copying.h"

#include "client/DSection.h"
#include "designer/surface/surface.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/client_item.h"

using namespace vr;
using client::ReportObject;

namespace {

struct CopiedObject {
  std::shared_ptr<COleDataSource> data;
  Rect place;  // from the corner of them all
};

struct CopiedObjects : COleDataSource {
  std::vector<CopiedObject> objects;
};

// Single objects pass over the clipboard, which holds in the end what it held before.
class KeptClipboard {
 public:
  ~KeptClipboard() {
    if (before_) before_->SetClipboard(before_);
  }
  void replaceBy(std::shared_ptr<COleDataSource> data) { before_ = std::move(data); }

 private:
  std::shared_ptr<COleDataSource> before_ = std::dynamic_pointer_cast<COleDataSource>(clipboard());
};

Rect areaOf(std::span<const Rect> places) {
  Rect area = places.front();
  for (const Rect& r : places)  // Lines have no height, and would not count in a union.
    area = {std::min(area.left, r.left), std::min(area.top, r.top), std::max(area.right, r.right),
            std::max(area.bottom, r.bottom)};
  return area;
}

// It stands behind the description's length. Objects of other programs have none, and become as large as they
// want to be.
Size sizeOf(const DataObject& data) {
  const std::string description =
      data.data(RegisterClipboardFormat("Vantrel Reports Object Descriptor")).value_or("");
  ByteReader reader(description);
  reader.number<uint16_t>();
  const int32_t width = reader.number<int32_t>(), height = reader.number<int32_t>();
  return {width, height};
}

void paste(const Span& span, Size size) {
  const auto& [start, end] = span;
  start.section.as<client::DSection>().pasteObject(start.at.x, start.at.y, start.at.x + size.cx,
                                                   start.at.y + size.cy, end.section, end.at.x, end.at.y);
}

}  // namespace

void copySelection(Surface& surface) {
  const std::span<const ReportObject> selected = surface.selection.all();
  if (selected.size() == 1) return selected[0].as<client::DReportObject>().copyToClipboard();
  std::vector<Rect> places;
  for (const ReportObject& object : selected) places.push_back(surface.bands().contentOf(object));
  if (places.empty()) return;
  const Point corner = areaOf(places).topLeft();

  KeptClipboard kept;
  const auto copied = std::make_shared<CopiedObjects>();
  for (size_t i = 0; i < selected.size(); ++i) {
    selected[i].as<client::DReportObject>().copyToClipboard();
    const auto data = std::dynamic_pointer_cast<COleDataSource>(clipboard());
    if (!data) client::check(E_UNEXPECTED);  // Another program was faster.
    copied->objects.push_back({data, places[i].moved(Point{} - corner)});
  }
  copied->CacheGlobalData(RegisterClipboardFormat("Vantrel Designer Objects"), "");
  kept.replaceBy(copied);
}

bool canPaste() {
  const std::shared_ptr<DataObject> data = clipboard();
  return dynamic_cast<const CopiedObjects*>(data.get()) ||
         data->has(RegisterClipboardFormat("Vantrel Reports Object")) ||
         COleClientItem::CanCreateFromData(*data) || COleClientItem::CanCreateStaticFromData(*data);
}

void pasteObjects(Surface& surface) {
  const Band* const band = surface.bands().bandOf(surface.section());
  if (!band) return;
  const std::shared_ptr<DataObject> data = clipboard();
  const auto several = std::dynamic_pointer_cast<CopiedObjects>(data);
  std::vector<Rect> places;
  if (several)
    for (const CopiedObject& object : several->objects) places.push_back(object.place);
  else
    places.push_back(Rect{0, 0, sizeOf(*data).cx, sizeOf(*data).cy});

  const Point corner = surface.cornerFor(areaOf(places).size(), surface.lastClick() + Point{0, band->top});
  std::vector<Span> spans;  // now, because sections grow with what is pasted
  for (const Rect& place : places) spans.push_back(surface.bands().spanOf(place.moved(corner)));
  surface.insert([&] {
    if (!several) return paste(spans[0], places[0].size());
    const KeptClipboard kept;
    for (size_t i = 0; i < places.size(); ++i) {
      const auto& single = several->objects[i].data;
      single->SetClipboard(single);
      paste(spans[i], places[i].size());
    }
  });
}
