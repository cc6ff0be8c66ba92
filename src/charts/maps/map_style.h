// How a map shows its values. Maps and undo share a style; a drawing that looks different has its own.
//
//   283 { type, titles, legend }   298 ranges | 299 dots | 300 symbols | 301 pies | 302 bars
//
// map_style.cpp has the stored forms.
#pragma once
#include <string>

#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "platform/base/types.h"

namespace vr {

enum class MapType : uint16_t { Ranges, DotDensity, Symbols, Pies, Bars };
// Default leaves the choice to the control; ours takes equal widths.
enum class MapRangeMethod : uint16_t { EqualCount, EqualWidth, NaturalBreaks, StandardDeviation, Default };
enum class MapChartSize : uint16_t { Half, Normal, Double };
enum class MapLegendKind : uint16_t { Full, Compact, Hidden };

struct RDMapFont {
  std::string faceName = "Map Symbols";
  int64_t size = 180000;  // 1/10000 points
  bool bold = false, italic = false, underline = false, strikethrough = false;
  int16_t weight = 400, charSet = 0;
  bool operator==(const RDMapFont&) const = default;
};

struct RDMapSymbolStyle {
  int16_t character = 35;  // chooses the shape
  RDMapFont font;          // gives its size
  Color colour{0xFF0000}, backColour{0xFFFFFF};
  bool hasBackground = false, hasHalo = false, hasShadow = false;
  int16_t rotation = 0;
  // Settings for symbols that are pictures. They are only stored.
  int32_t kind = 0, pictureSize = 14;
  std::string pictureFile;
  bool isPictureTransparent = false, hasPictureColour = false;
  bool operator==(const RDMapSymbolStyle&) const = default;
};

struct MapStyleSettings {
  MapType type = MapType::Ranges;
  std::string title;

  struct Ranges {
    MapRangeMethod method = MapRangeMethod::EqualCount;
    uint16_t count = 5;
    bool showEmpty = true;
    Color first{0}, last{0xFFFFFF};  // of the lowest and the highest values
    bool operator==(const Ranges&) const = default;
  } ranges;
  bool smallDots = false;
  RDMapSymbolStyle symbols;
  MapChartSize pieSize = MapChartSize::Normal, barSize = MapChartSize::Normal;
  bool graduatedPies = true;  // The area of a pie shows the total of its values.

  // In a strip beside the map. Without a legend the map has that room too; a hidden one leaves it empty.
  bool showLegend = true;
  MapLegendKind legendKind = MapLegendKind::Full;
  bool usesLegendTitles = false;  // else the legend makes its own
  std::string legendTitle, legendSubtitle;
  bool reserved = true;  // It is only stored.
  bool operator==(const MapStyleSettings&) const = default;
};

class RDMapStyle : public QMObject, public RefCounted {
 public:
  MapStyleSettings settings;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode ReadFromStream(QMTSLVStream&, Ref<RDMapStyle>&);
  ErrorCode StoreToArchive(QMArchive&);
  ErrorCode LoadFromArchive(QMArchive&);
};

}  // namespace vr
