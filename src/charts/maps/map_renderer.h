// Draws the maps of the process with the one map control that it has. The control holds the layers and values
// of one drawing at a time; what it draws is kept with the drawing (map_instance.h), and only played later.
//
//   const QMConditionalLock lock(mapDrawLock());
//   if (DSMapControlBase* renderer = GetMapRenderer())
//     if (!renderer->PrepareMap(&instance)) renderer->SetMapSize(size);
//
// Whatever the control refuses ends the operation, and leaves the pictures as they were.
//
// DeleteMapRenderer (report/needs/charts.h) ends it; it keeps the last drawing alive until then.
//
//   map_layers.cpp     between a geoset and the control
//   map_binding.cpp    which region each value belongs to
//   map_groups.cpp     groups of regions
//   map_theme.cpp      how the style looks there
//   map_pictures.cpp   printing into metafiles, and playing them
//   map_points.cpp     what lies at a point
#pragma once
#include "charts/maps/map_client.h"
#include "charts/maps/map_groups.h"
#include "charts/maps/map_instance.h"
#include "framework/app/lock.h"
#include "framework/base/error.h"
#include "platform/draw/path.h"

namespace vr {

class QMDrawContext;

namespace mapDrawing {
using namespace mapControl;

class DSMapControlBase {
 public:
  DSMapControlBase() = default;
  ~DSMapControlBase();
  DSMapControlBase(const DSMapControlBase&) = delete;
  ErrorCode CreateControl();  // Answers error::memoryFull if there is no map control.

  // Puts the drawing into the control, unless it is there. Hit tests need only the layer with the values.
  // Answers error::notSupported if the values fit no layer; the drawing is then not drawable.
  enum class Content { All, ThemeLayer };
  ErrorCode PrepareMap(DSMapInstance*, Content = Content::All);
  DSMapInstance* GetCurrentInstance() const { return instance_.get(); }  // Nothing here calls it.

  // Makes the pictures of a drawing, unless it has them in that size. Answers what PrepareMap answers.
  ErrorCode DrawPictures(DSMapInstance&, Size twips);

  // ---- Pictures of the current drawing, in twips. A smaller size than before changes nothing.
  void SetMapSize(Size);
  void RenderToMetafile(Size);
  void RenderLegendToMetafile(Size);
  // Plays the pictures of a drawing. Without one, or with one that is not drawable, DrawMap shows a map of
  // the world.
  void DrawMap(QMDrawContext&, const Rect&, const DSMapInstance*);
  // One of the two pictures, where both would have it. Nothing here calls these.
  void DrawMapOnly(QMDrawContext&, const Rect&, const DSMapInstance*);
  void DrawLegendOnly(QMDrawContext&, const Rect&, const DSMapInstance*);

  // ---- The region at a point of the current drawing, as it was drawn in the rectangle. False without one.
  bool HitTestRegion(Point, const Rect&, std::string& name);
  bool GetToolTipText(Point, const Rect&, std::string& text);  // false also where charts stand on the map

  // ---- The view of the current drawing, which is kept in the geoset. The pictures follow when they are
  // drawn next. Nothing happens without a drawing. Only tests call these, but for ApplyView.
  void PanBy(Point offset, const Rect&);
  void ZoomAt(Point, const Rect&, double factor);
  // The first two give the control what the geoset says; the third also binds the values anew.
  void ApplyView();
  void ApplyCoordSys();
  ErrorCode ReloadLayers();

  // ---- Dialogs of the control. `changed` stays false if it has none, as ours. Nothing here calls these.
  void ShowLayerDialog(bool& changed);
  void ShowCoordSysDialog(DSMapCoordSys&, bool& changed);
  void ShowThemeDialog();

 private:
  class Events;
  const MapStyleSettings& style() const;
  const RDValueGridDefinitionBase& data() const {
    return *instance_->GetMapObject().GetValueGridDefinition();
  }
  DSGeoset& geoset() const { return *instance_->geoset; }
  MapObject<Layers> layers() const { return control_.object<Layers>(Control::Layers); }
  void resize(double aspect);

  // map_layers.cpp
  void letGoOfLayers();
  void LoadLayers(Content);
  void CaptureLayers();
  void captureView();
  void zoomTo(double zoom, PointF centre);

  // map_binding.cpp
  ErrorCode BuildMap();
  ErrorCode BindDataset(const std::string& wantedLayer);
  bool hasRegions() const;  // Whether the layer has any of the values' names.
  const RegionsByGroup* findRegionsBelow();
  int16_t ChooseLayer(const std::vector<MapObject<Match>>&);
  const DSMapLayer* shownThemeLayer() const;
  void showTitle();
  void showLayer();
  void CenterOnData();
  void readRegionNames();

  // map_groups.cpp
  ErrorCode bindGroups(const RegionsByGroup&, const std::string& groupedBy);
  void CombineGroupRegions(const std::vector<RegionGroup>&, const std::string& layerName);

  // map_theme.cpp
  void BuildTheme();
  void ApplyThemeStyle();
  void measureCharts();

  // map_pictures.cpp
  void seePart(double aspect);
  void playPlaceholder(QMDrawContext&, const Rect&);

  // map_points.cpp
  PointF ToMapCoordinates(Point, const Rect&);
  MapObject<Feature> featureAt(Point, const Rect&);

  MapObject<Control> control_;
  ComPtr<IDispatch> events_;
  uint32_t eventsCookie_ = 0;
  Size window_;  // of the control, in pixels

  Ref<DSMapInstance> instance_;
  Ref<const DSAnalysisGrid> grid_;  // its values; those of single regions while their groups are formed
  Content loaded_ = Content::All;
  bool mustBuild_ = false;
  std::string wantedLayer_;  // while values are bound
  MapObject<Dataset> dataset_;
  MapObject<Layer> themeLayer_;
  MapObject<Theme> theme_;
  std::optional<Metafile> placeholder_;
};

}  // namespace mapDrawing

using mapDrawing::DSMapControlBase;

// Held while the renderer is used.
QMCriticalSection& mapDrawLock();
// Made on first use. Null without a map control; the next call looks again.
DSMapControlBase* GetMapRenderer();

}  // namespace vr
