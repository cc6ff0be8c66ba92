/*
 * Stores and reads map styles, as tagged records in a stream or as bare fields in an archive.
 * Tables of steps name the fields in their stored order, and one table serves both directions,
 * since the FieldSink knows whether it reads or writes. The common fields go first because they
 * include the type, which then picks the row of kTypes that transfers the rest. Changing the order
 * of a table therefore changes the stored form.
 */
#include "charts/maps/map_style.h"

#include "framework/objects/record_form.h"
#include "platform/base/enum_size.h"
#include "report/formats/format.h"

namespace vr {
namespace {

using Settings = MapStyleSettings;

constexpr uint16_t kStyleTag = 283, kMapEnd = 183;

constexpr Step<Settings> kStyleFields[] = {
    field<&Settings::type>(As::Word),        field<&Settings::title>(As::Text),
    field<&Settings::legendKind>(As::Word),  field<&Settings::showLegend>(As::Short),
    field<&Settings::legendTitle>(As::Text), field<&Settings::legendSubtitle>(As::Text),
    field<&Settings::reserved>(As::Compact), field<&Settings::usesLegendTitles>(As::Short, {.group = 1}),
};

// ---- Each type stores only what it uses.

ErrorCode transferDotSize(FieldSink& sink, Settings& settings) {
  // Runs the same way in both directions. Writing stores 1 for small dots and 0 for large ones,
  // and the assignment afterwards changes nothing. Reading takes any word but 1 as large dots.
  uint16_t size = settings.smallDots;
  if (auto e = TransferValue(sink, size, As::Word)) return e;
  settings.smallDots = size == 1;
  return 0;
}

// The 64-bit size is stored as two halves, the low one first: 180000 becomes low 180000 and high
// 0.
ErrorCode transferFontSize(FieldSink& sink, RDMapFont& font) {
  uint32_t low = uint32_t(font.size);
  int32_t high = int32_t(font.size >> 32);
  if (auto e = TransferValue(sink, low, As::DWord)) return e;
  if (auto e = TransferValue(sink, high, As::Long)) return e;
  // The high half goes through uint32_t so that its sign does not spread before the shift. A size
  // of -1 is stored as 0xFFFFFFFF and -1, and joins to -1 again.
  font.size = int64_t(uint64_t(uint32_t(high)) << 32 | low);
  return 0;
}

constexpr Step<Settings::Ranges> kRangeFields[] = {
    field<&Settings::Ranges::method>(As::Word),     field<&Settings::Ranges::count>(As::Word),
    field<&Settings::Ranges::showEmpty>(As::Short), field<&Settings::Ranges::first>(As::DWord),
    field<&Settings::Ranges::last>(As::DWord),
};
constexpr Step<Settings> kDotFields[] = {call<transferDotSize>()};
constexpr Step<RDMapFont> kFontFields[] = {
    field<&RDMapFont::faceName>(As::Text),   call<transferFontSize>(),
    field<&RDMapFont::bold>(As::Short),      field<&RDMapFont::italic>(As::Short),
    field<&RDMapFont::underline>(As::Short), field<&RDMapFont::strikethrough>(As::Short),
    field<&RDMapFont::weight>(As::Short),    field<&RDMapFont::charSet>(As::Short),
};
ErrorCode transferFont(FieldSink& sink, RDMapSymbolStyle& symbols) {
  return TransferFields(sink, symbols.font, kFontFields);
}
// The font's fields lie in the middle of this record, between the character and the back colour,
// and must stay there for stored styles to be read.
constexpr Step<RDMapSymbolStyle> kSymbolFields[] = {
    field<&RDMapSymbolStyle::kind>(As::Long),
    field<&RDMapSymbolStyle::pictureFile>(As::Text),
    field<&RDMapSymbolStyle::isPictureTransparent>(As::Short),
    field<&RDMapSymbolStyle::pictureSize>(As::Long),
    field<&RDMapSymbolStyle::hasPictureColour>(As::Short),
    field<&RDMapSymbolStyle::character>(As::Short),
    call<transferFont>(),
    field<&RDMapSymbolStyle::backColour>(As::DWord),
    field<&RDMapSymbolStyle::colour>(As::DWord),
    field<&RDMapSymbolStyle::hasBackground>(As::Short),
    field<&RDMapSymbolStyle::hasHalo>(As::Short),
    field<&RDMapSymbolStyle::rotation>(As::Short),
    field<&RDMapSymbolStyle::hasShadow>(As::Short),
};
constexpr Step<Settings> kPieFields[] = {
    field<&Settings::pieSize>(As::Word),
    field<&Settings::graduatedPies>(As::Short),
};
constexpr Step<Settings> kBarFields[] = {field<&Settings::barSize>(As::Word)};

// These two give each table the one signature that TypeRow needs: `own` for fields of the settings
// themselves, `part` for those of a member such as ranges.
template <const auto& Fields>
ErrorCode own(FieldSink& sink, Settings& settings) {
  return TransferFields(sink, settings, Fields);
}
template <auto Member, const auto& Fields>
ErrorCode part(FieldSink& sink, Settings& settings) {
  return TransferFields(sink, settings.*Member, Fields);
}

// The type is the index, so the rows must stand in the order of MapType: Symbols is 2 and finds
// tag 300.
constexpr struct TypeRow {
  uint16_t tag;
  ErrorCode (*transfer)(FieldSink&, Settings&);
} kTypes[] = {
    {298, part<&Settings::ranges, kRangeFields>},
    {299, own<kDotFields>},
    {300, part<&Settings::symbols, kSymbolFields>},
    {301, own<kPieFields>},
    {302, own<kBarFields>},
};
// This catches a type without a row, but not rows in the wrong order.
static_assert(std::size(kTypes) == enumSize<MapType>());
const TypeRow* rowOf(MapType type) {  // null for a type that we do not know, which has stored no more
  return size_t(type) < std::size(kTypes) ? &kTypes[size_t(type)] : nullptr;
}

}  // namespace

ErrorCode RDMapStyle::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(kStyleTag, kRecordVersion, 4)) return e;
  if (auto e = TransferFields(sink, settings, kStyleFields)) return e;
  if (auto e = sink.End()) return e;
  const TypeRow* row = rowOf(settings.type);
  // A style of unknown type ends after its common record.
  if (!row) return 0;
  if (auto e = sink.Begin(row->tag, kRecordVersion, 4)) return e;
  if (auto e = row->transfer(sink, settings)) return e;
  return sink.End();
}

ErrorCode RDMapStyle::ReadFromStream(QMTSLVStream& stream, Ref<RDMapStyle>& result) {
  const auto style = makeRef<RDMapStyle>();
  FieldSink sink(stream, false);
  sink.stopTag = kMapEnd;
  if (auto e = sink.Begin(kStyleTag, kRecordVersion, 4)) return e;
  if (auto e = TransferFields(sink, style->settings, kStyleFields)) return e;
  if (auto e = sink.End()) return e;
  if (const TypeRow* row = rowOf(style->settings.type)) {
    // The header is read here and not by sink.Begin, so that its tag can be held against the type:
    // a style of type Pies must go on with 301.
    uint16_t tag, version;
    uint32_t length;
    if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
    if (tag != row->tag) return QMSetError(error::notSupported);
    if (version > kRecordVersion) return QMSetError(error::unsupportedVersion);
    if (auto e = row->transfer(sink, style->settings)) return e;
    if (auto e = sink.End()) return e;
  }
  // Set only at the end, so a failed read leaves the caller's result as it was.
  result = style;
  return 0;
}

ErrorCode RDMapStyle::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = TransferFields(sink, settings, kStyleFields)) return e;
  // Looked up after the common fields, because when loading the type has only just arrived.
  const TypeRow* row = rowOf(settings.type);
  return row ? row->transfer(sink, settings) : 0;
}

ErrorCode RDMapStyle::LoadFromArchive(QMArchive& archive) {
  return StoreToArchive(archive);  // The archive knows whether it is read.
}

}  // namespace vr
