// What the library and the map control, "vrmap.dll", share: the numbers by which the control's objects are
// driven through IDispatch, and what their values mean. Numbers from 100 on are our own.
//
// - (a, b) after a member are the arguments of a method, -> is what it answers. All else is a property.
// - Items, rows, fields and positions are numbered from 1.
// - Colours are a Color as 32-bit integers, font sizes CURRENCY in points.
// - The control has a window of its own size that nobody sees. All pixels and points are those of this window
//   at 96 dpi; what is printed is the window, enlarged.
// - Map coordinates are metres, y upwards.
// - "Kept": the control gives back what it was given, and draws the same either way.
// - Calls come from any thread, but one at a time. Events arrive during the calls that raise them.
#pragma once
#include "platform/com/basics.h"

namespace vr::mapControl {

// ---- Objects that the caller makes, by their classes

inline constexpr GUID kControl{"BB5C2B23-F30E-11D0-9DB6-00AA00A478BC"};
inline constexpr GUID kCoordSys{"49EB5383-BFFB-11D0-934C-00AA004603B3"};
inline constexpr GUID kDatum{"49EB5385-BFFB-11D0-934C-00AA004603B3"};
inline constexpr GUID kRectangle{"BB5C2B27-F30E-11D0-9DB6-00AA00A478BC"};
inline constexpr GUID kAffineTransform{"DE279C63-DCDF-11D0-934C-00AA004603B3"};
inline constexpr GUID kFieldList{"BB5C2B25-F30E-11D0-9DB6-00AA00A478BC"};
inline constexpr GUID kPoint{"BB5C2B2A-F30E-11D0-9DB6-00AA00A478BC"};

// The library's only entry, CreateMapObject: a new object of one of these classes, with one reference. For
// others it answers E_NOINTERFACE.
inline constexpr char kLibrary[] = "vrmap.dll", kCreateEntry[] = "CreateMapObject";
using CreateMapObject = HRESULT(const GUID& objectClass, IDispatch** out);

// ---- The control

enum class Control : int32_t {
  Layers = 5,   // of class Layers
  Zoom = 7,     // the width that the window shows
  CentreX = 8,  // the point in its middle
  CentreY = 9,
  Geoset = 10,  // text: the layer of this name replaces all others; an empty one removes them all
  Datasets = 22,
  Title = 23,
  TitleText = 24,
  Bounds = 29,         // a Rectangle that the window shows; put, it changes zoom and centre
  DisplayCoords = 30,  // CoordSys; kept
  NumericCoords = 31,  // CoordSys; kept
  ConvertPoint = 34,   // (x, y, PointDirection) -> MapPoint
  ZoomTo = 35,         // (zoom, centre x, centre y)
  PrintMap = 38,       // (HDC, x, y, width, height): hundredths of a millimetre on the context's device
  FeatureFactory = 49,
  MatchThreshold = 57,  // percent of matched rows; kept, since every layer is a candidate
  Unattended = 58,      // BOOL; kept, since the control never asks anybody
  LargeDataset = 20,    // from so many rows on, nobody looks at each of them; kept
  BackColour = -501,
  Resize = 100,  // (width, height): pixels; all of them will be seen
  // (width, height): how many pixels in the middle of the window will be seen of a printed map. All that
  // it shows moves there, and marks in the legend have their size on the map if the legend is a third as
  // wide.
  SetSeenPart = 101,
};
inline constexpr int32_t kLargeDataset = 1001;
inline constexpr char kSampleGeoset[] = "Sample.gst";  // the world
enum PointDirection : int16_t { ToWindow = 0, ToMap = 1 };

// A client connects a sink, which needs no more than IDispatch, to this connection point of the control.
inline constexpr GUID kEvents{"B23E6B21-2043-43BE-A3D3-DA7F3C363DFE"};
enum class ControlEvent : int32_t {
  // (dataset's name, row, 16-bit field, out VARIANT value, out BOOL done). Comes for one row after the other
  // until the client says that it is done.
  RequestData = 4,
  // (dataset's name, row, in and out VARIANT region). No feature has the row's name. A name that the client
  // puts in its place is sought once more.
  DataMismatch = 5,
  // (0, 16-bit count, Matches, out 16-bit choice, out BOOL cancel). Choices are numbered like the matches.
  ResolveDataBind = 14,
};

// Members that all collections have besides their own.
enum class Items : int32_t {
  Item = 0,     // (number) -> object
  Count = 100,  // 32-bit
};

enum class Matches : int32_t {};  // Items of Match: the layers to which a dataset can be bound
enum class Match : int32_t {
  Name = 1,     // the layer's
  Percent = 2,  // of the rows that have a feature there; a double
  Rows = 3,     // the number of those rows; 32-bit
};

// ---- Layers and their features

enum class Layers : int32_t {  // Items of Layer; the first lies on top
  Add = 4,                     // (file, position or omitted: the last) -> Layer
  Create = 10,  // (name, "", 32-bit position, 16-bit length of a feature's name, omitted) -> an empty Layer
  Dialog = 11,  // (omitted, omitted) -> FALSE: the control has no dialog
  RemoveAll = 14,
};
inline constexpr int16_t kNameLength = 32;  // What Create is given; kept.

enum class Layer : int32_t {
  Name = 1,
  IsVisible = 2,     // BOOL
  IsSelectable = 3,  // BOOL; kept
  File = 4,          // only the file's name; it is sought in the folders of maps
  Label = 5,
  HasZoomRange = 6,  // BOOL: the layer shows only while the zoom lies between the two below
  HasLabels = 7,     // BOOL; kept
  HasOwnStyle = 8,   // BOOL: its style counts where no theme colours a feature
  Style = 9,
  LeastZoom = 10,
  MostZoom = 11,
  Kind = 13,           // 16-bit LayerKind
  Source = 15,         // 16-bit LayerSource
  AddFeature = 21,     // (Feature)
  NewFeatures = 27,    // () -> an empty Features of this layer
  SearchAtPoint = 29,  // (MapPoint) -> Features that lie there, the topmost first
  Bounds = 32,         // Rectangle
};
enum LayerKind : int16_t { Regions = 0, Points = 2 };
enum LayerSource : int16_t { FromFile = 0, MadeByClient = 1 };

enum class Label : int32_t {  // all kept
  Style = 1,
  HasZoomRange = 3,
  LeastZoom = 4,
  MostZoom = 5,
  AllowsDuplicates = 10,
  AllowsOverlap = 11,
  Position = 12,
};

enum class Features : int32_t {  // Items of Feature
  Bounds = 8,                    // Rectangle
  AddByKey = 9,                  // (32-bit key)
};
enum class Feature : int32_t {
  Key = 1,  // 32-bit: its number in the layer, and the dataset's row
  Name = 17,
};
enum class FeatureFactory : int32_t {
  Combine = 100,  // (Features) -> a new Feature that covers them all
};

// ---- Datasets: the client's rows, as they belong to the features of a layer. Row j is feature j; without
// data its first field is empty.

enum class Datasets : int32_t {  // Items of Dataset
  // (kAsksForRows, "", name, 32-bit number of the field that names regions, omitted, omitted, FieldList,
  // omitted) -> Dataset. Raises all three events. Fails when there is no layer.
  Add = 2,
  RemoveAll = 6,
};
inline constexpr int32_t kAsksForRows = 3;  // the only kind

enum class Dataset : int32_t {
  Value = 0,  // (row, field) -> text, double or empty
  RowCount = 2,
  Themes = 4,
  Layer = 7,
  FieldCount = 100,
};
enum class FieldList : int32_t {
  // (source, name, 16- or 32-bit FieldTotal, 32-bit FieldKind or omitted). A theme's field has its number in
  // the dataset as its source.
  Add = 100,
};
// What a feature has when several rows belong to it.
enum FieldTotal : int32_t { Sum = 0, Average = 1, Largest = 2, Smallest = 3, Single = 5 };
enum FieldKind : int32_t { Numeric = 1 };

// ---- Themes

enum class Themes : int32_t {  // Items of Theme
  Add = 2,                     // (32-bit ThemeKind, FieldList, omitted, omitted) -> Theme
  RemoveAll = 5,
};
enum ThemeKind : int32_t {
  Ranges = 0,     // regions in the colour of their range
  Bars = 1,       // a bar for each field
  Pies = 2,       // a slice for each field
  Symbols = 3,    // a symbol whose area shows the value
  DotDensity = 4  // dots that each stand for the same amount
};
enum class Theme : int32_t {
  Legend = 4,
  Properties = 7,
  Dialog = 8,  // () -> FALSE: the control has no dialog
  Kind = 100,  // 32-bit ThemeKind
};
enum class ThemeProperties : int32_t {
  RangeMethod = 1,        // ranges: 16-bit RangeMethod
  RangeCount = 2,         // ranges: 16-bit
  RangeList = 3,          // ranges: Items of Range, the lowest first
  DotSize = 5,            // dot density: 16-bit DotSize
  IsGraduated = 6,        // pies: BOOL: the area of a pie shows the total of its values
  Height = 11,            // bars, the longest one; and pies, the largest one; see kChartSize
  Width = 12,             // bars, all of a region
  SymbolStyle = 13,       // symbols: the largest one's Style
  SpreadBy = 14,          // ranges: 16-bit; kSpreadByColour is the only one
  KeepsEmptyRanges = 15,  // ranges: BOOL
};
enum RangeMethod : int16_t {
  AnyMethod = 0,  // as EqualWidth
  EqualCount = 1,
  EqualWidth = 2,
  NaturalBreaks = 3,
  StandardDeviation = 4
};
inline constexpr uint16_t kMostRanges = 100;
enum DotSize : int16_t { LargeDots = 0, SmallDots = 1 };
// The ranges between the first and the last get colours between.
inline constexpr int16_t kSpreadByColour = 1;
// The height and the width of a new theme: as large as the map has room for. Twice of it is twice as large.
inline constexpr double kChartSize = 0.25;
enum class Range : int32_t { Style = 4 };

enum class Legend : int32_t {
  IsCompact = 1,  // BOOL
  IsVisible = 2,  // BOOL: Print draws nothing when it is FALSE, as it is in a new theme
  TitleStyle = 3,
  SubtitleStyle = 4,
  HeadingStyle = 5,  // kept
  BodyStyle = 6,
  Title = 9,      // text; empty: the name of the values
  Subtitle = 10,  // text
  Width = 14,     // pixels, with the texts and fonts as they are now
  Height = 15,
  Dialog = 16,  // () -> FALSE: the control has no dialog
  ShowsEmptyRanges = 17,
  Print = 20,  // (HDC, x, y, width, height): as PrintMap
};

// ---- Styles

enum class Title : int32_t { TextStyle = 2 };
enum class Style : int32_t {
  SymbolCharacter = 1,  // 16-bit: chooses one of the drawn shapes
  RegionColour = 5,
  TextFont = 11,    // IFont
  SymbolFont = 12,  // IFont; at 18 points a symbol is as large as the map has room for
  SymbolColour = 15,
  SymbolBackColour = 16,
  HasSymbolHalo = 17,        // BOOL: a rim in the back colour
  HasSymbolBackground = 19,  // BOOL: a box in the back colour
  HasSymbolShadow = 20,      // BOOL
  // The rest is for symbols that are pictures in files, which the control does not have; kept.
  HasPictureColour = 33,      // BOOL
  IsPictureTransparent = 34,  // BOOL
  SymbolKind = 35,            // 32-bit
  PictureFile = 36,
  PictureSize = 38,     // 32-bit
  SymbolRotation = 40,  // 16-bit: degrees, counter-clockwise; this one is for all symbols
};

// ---- Geometry

enum class Rectangle : int32_t {
  Left = 1,
  Top = 2,  // the least y
  Right = 3,
  Bottom = 4,  // the greatest y
  Height = 5,
  Width = 6,
  Set = 7,  // (left, top, right, bottom)
};
enum class MapPoint : int32_t {
  Set = 3,  // (x, y)
  X = 100,
  Y = 101,
};
enum class CoordSys : int32_t {  // kept: maps have one coordinate system
  Kind = 1,                      // 16-bit
  Datum = 2,
  Units = 3,           // 16-bit
  Bounds = 4,          // Rectangle
  FirstParameter = 5,  // nine doubles
  LastParameter = 13,
  Transform = 14,
  Set = 15,     // (kind, Datum, units, nine parameters, Rectangle, AffineTransform); each may be omitted
  Dialog = 16,  // (omitted, omitted) -> FALSE: the control has no dialog
};
enum class Datum : int32_t {
  Code = 1,        // 16-bit
  FirstValue = 2,  // eight doubles
  LastValue = 9,
  Set = 14,  // (code, eight values)
};
enum class AffineTransform : int32_t {
  Units = 1,             // 16-bit
  FirstCoefficient = 2,  // six doubles
  LastCoefficient = 7,
  Set = 8,  // (units, six coefficients)
};
inline constexpr int16_t kMetres = 7;      // units
inline constexpr int16_t kPlainPlane = 0;  // the kind of coordinate system that our maps have

}  // namespace vr::mapControl
