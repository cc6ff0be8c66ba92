#include "designer/surface/copying.h"

#include "client/DSection.h"
#include "client/SubreportObject.h"
#include "designer/surface/surface.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/client_item.h"

using namespace vr;
using client::ReportObject;

namespace {

// Several objects lie on the clipboard as one block, which other designers read, too:
//
//   for each object
//     place     4 × 32 bits   left, top, right and bottom, from the corner of them all
//     formats   32 bits       their number
//     for each format         what the report has put there for this object
//       id      16 bits       of a standard format, or else 0
//       name    counted       of a registered one
//       data    counted
struct CopiedObject {
  Rect place;
  std::shared_ptr<COleDataSource> data;
};

ClipFormat severalObjects() {
  return RegisterClipboardFormat("Vantrel Designer Objects");
}

std::string bytesOf(std::span<const CopiedObject> objects) {
  std::string block;
  for (const auto& [place, data] : objects) {
    for (const int32_t edge : {place.left, place.top, place.right, place.bottom}) appendNumber(block, edge);
    const std::vector<ClipFormat> formats = data->formats();
    appendNumber(block, uint32_t(formats.size()));
    for (const ClipFormat format : formats) {
      const std::string name = clipboardFormatName(format);
      appendNumber(block, name.empty() ? format : ClipFormat());
      appendCounted(block, name);
      appendCounted(block, data->data(format).value_or(""));
    }
  }
  return block;
}

std::vector<CopiedObject> objectsIn(const std::string& block) {
  std::vector<CopiedObject> objects;
  ByteReader reader(block);
  while (reader.left()) {
    CopiedObject object{.data = std::make_shared<COleDataSource>()};
    for (int32_t* edge : {&object.place.left, &object.place.top, &object.place.right, &object.place.bottom})
      *edge = reader.number<int32_t>();
    for (uint32_t formats = reader.number<uint32_t>(); formats > 0 && reader.ok(); --formats) {
      const auto standard = reader.number<ClipFormat>();
      const std::string_view name = reader.counted();
      const ClipFormat format = name.empty() ? standard : RegisterClipboardFormat(name);
      object.data->CacheGlobalData(format, std::string(reader.counted()));
    }
    if (!reader.ok()) return {};
    objects.push_back(std::move(object));
  }
  return objects;
}

// The report copies and pastes single objects by the clipboard only. So several ones pass over it one by one,
// and in the end this puts back what it held before, or what `replaceBy` names. Only another program's data
// are lost.
class KeptClipboard {
 public:
  ~KeptClipboard() {
    if (before_)
      before_->SetClipboard(before_);
    else
      clearClipboard();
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

// The size of a copied object, in twips, stands in its description behind 16 bits with the description's
// length. Objects of other programs have no description: 0 by 0 lets them be as large as they want.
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

// The message names the object, which the user may have to find among many.
static void copyAlone(const ReportObject& object) try {
  object.as<client::DReportObject>().copyToClipboard();
} catch (const client::Failure& failure) {
  const auto subreport = object.as<client::SubreportObject>();
  const std::string name = subreport ? subreport.SubreportName() : object.Name();
  throw client::Failure(failure.status, name + " cannot be copied. " + failure.what());
}

void copySelection(Surface& surface) {
  const std::span<const ReportObject> selected = surface.selection.all();
  if (selected.size() == 1) return copyAlone(selected[0]);
  std::vector<Rect> places;
  for (const ReportObject& object : selected) places.push_back(surface.bands().contentOf(object));
  if (places.empty()) return;
  const Point corner = areaOf(places).topLeft();

  KeptClipboard kept;
  std::vector<CopiedObject> objects;
  for (size_t i = 0; i < selected.size(); ++i) {
    copyAlone(selected[i]);
    const auto data = std::dynamic_pointer_cast<COleDataSource>(clipboard());
    if (!data) client::check(E_UNEXPECTED);  // Another program was faster.
    objects.push_back({places[i].moved(Point{} - corner), data});
  }
  const auto copied = std::make_shared<COleDataSource>();
  copied->CacheGlobalData(severalObjects(), bytesOf(objects));
  kept.replaceBy(copied);
}

bool canPaste() {
  const std::shared_ptr<DataObject> data = clipboard();
  return data->has(severalObjects()) || data->has(RegisterClipboardFormat("Vantrel Reports Object")) ||
         COleClientItem::CanCreateFromData(*data) || COleClientItem::CanCreateStaticFromData(*data);
}

void pasteObjects(Surface& surface) {
  const Band* const band = surface.bands().bandOf(surface.section());
  if (!band) return;
  const std::shared_ptr<DataObject> data = clipboard();
  const bool areSeveral = data->has(severalObjects());
  const std::string block = areSeveral ? data->data(severalObjects()).value_or("") : "";
  const std::vector<CopiedObject> objects = objectsIn(block);
  std::vector<Rect> places;
  for (const CopiedObject& object : objects) places.push_back(object.place);
  if (!areSeveral) places.push_back(Rect{0, 0, sizeOf(*data).cx, sizeOf(*data).cy});
  if (places.empty()) return;

  const Point corner = surface.cornerFor(areaOf(places).size(), surface.lastClick() + Point{0, band->top});
  std::vector<Span> spans;  // All are found before the first is pasted, because that may make sections grow.
  for (const Rect& place : places) spans.push_back(surface.bands().spanOf(place.moved(corner)));
  surface.insert([&] {
    if (!areSeveral) return paste(spans[0], places[0].size());
    KeptClipboard kept;
    // KeptClipboard puts back only this program's data, so it gets a copy if another one has put the objects
    // there.
    const auto again = std::make_shared<COleDataSource>();
    again->CacheGlobalData(severalObjects(), block);
    kept.replaceBy(again);
    for (size_t i = 0; i < places.size(); ++i) {
      const auto& single = objects[i].data;
      single->SetClipboard(single);
      paste(spans[i], places[i].size());
    }
  });
}
