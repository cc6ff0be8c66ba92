/*
 * Holds the one map control of the process and decides how much of a drawing must be put into it.
 * PrepareMap compares the drawing, its grid and the loaded content with what is held, loads layers
 * only when these differ, and then builds the whole map or just applies the view. Events answers
 * the control's questions from instance_ and grid_, so both are set before any values are bound.
 */
#include "charts/maps/map_renderer.h"

#include "charts/maps/map_calls.h"
#include "platform/com/connection.h"

namespace vr {

// ---- One for the process

namespace {

// The pointer itself is never freed, so the control ends only through DeleteMapRenderer.
std::unique_ptr<DSMapControlBase>& theRenderer() {
  static auto& renderer = *new std::unique_ptr<DSMapControlBase>;  // at exit its library may have gone
  return renderer;
}

}  // namespace

QMCriticalSection& mapDrawLock() {
  static QMCriticalSection lock;
  return lock;
}

// The renderer is stored only once CreateControl has succeeded. Null already tells of the failure,
// so its error is cleared.
DSMapControlBase* GetMapRenderer() {
  auto& renderer = theRenderer();
  if (!renderer) {
    auto made = std::make_unique<DSMapControlBase>();
    if (made->CreateControl()) {
      QMClearError();
      return nullptr;
    }
    renderer = std::move(made);
  }
  return renderer.get();
}

void DeleteMapRenderer() {
  const QMConditionalLock lock(mapDrawLock());
  theRenderer() = nullptr;
}

namespace mapDrawing {

// ---- Events: the control asks for the values of the current grid.

class DSMapControlBase::Events : public MapEvents {
 public:
  explicit Events(DSMapControlBase& renderer) : renderer_(renderer) {}

 private:
  // Rows count from 1 and groups from 0, so row 1 asks for group 0. Field kRegionField + 1 is
  // value 0 of the group. Where the grid has no number, `value` stays as it came and the row still
  // counts as answered.
  bool OnRequestData(int32_t row, int16_t field, Variant& value) override {
    const DSAnalysisGrid& grid = *renderer_.grid_;
    if (row < 1 || size_t(row) > grid.GetGroupCount()) return false;
    const size_t group = size_t(row) - 1;
    if (field == kRegionField)
      value = renderer_.instance_->GetRegionOf(grid.GetGroupName(group));
    else if (const auto number = grid.GetValue(group, size_t(field - kRegionField - 1)))
      value = *number;
    return true;
  }
  void OnDataMismatch(int32_t row, Variant&) override {
    renderer_.instance_->unmatchedNames.push_back(renderer_.grid_->GetGroupName(size_t(row) - 1));
  }
  int16_t OnResolveDataBind(const std::vector<MapObject<Match>>& matches) override {
    return renderer_.ChooseLayer(matches);
  }

  DSMapControlBase& renderer_;
};

ErrorCode DSMapControlBase::CreateControl() {
  const bool made = attempt([&] {
    control_ = createMapObject<Control>(kControl);
    if (!control_) return;
    events_ = ComPtr<IDispatch>(static_cast<IDispatch*>(new Events(*this)));
    if (failed(advise(control_.get(), kEvents, events_.get(), &eventsCookie_))) throw COleException(E_FAIL);
    layers().call(Layers::RemoveAll);
    control_.put(Control::Unattended, true);
    control_.put(Control::LargeDataset, kLargeDataset);
  });
  // A missing control leaves the lambda without an exception, so control_ is tested too.
  return made && control_ ? 0 : QMSetError(error::memoryFull);
}

DSMapControlBase::~DSMapControlBase() {
  // The cookie is zero if CreateControl never got as far as connecting.
  if (eventsCookie_) static_cast<void>(unadvise(control_.get(), kEvents, eventsCookie_));
}

// ---- What it holds

ErrorCode DSMapControlBase::PrepareMap(DSMapInstance* instance, Content content) {
  if (!instance) {
    instance_ = nullptr;
    grid_ = nullptr;
    letGoOfLayers();
    return 0;
  }
  const DSMapLayer* themeLayer = instance->geoset->GetThemeLayer();
  if (!themeLayer || themeLayer->IsMadeByRenderer()) content = Content::All;  // It has no file of its own.
  // A drawing loaded with All also serves a request for ThemeLayer, but not the other way round.
  const bool isThere = instance_ == instance && grid_ == instance->GetValueGrid() &&
                       (loaded_ == Content::All || content == Content::ThemeLayer);
  mustBuild_ = content == Content::All && (!isThere || !instance->mapPicture);
  if (!isThere) {
    instance_ = Ref(instance);
    grid_ = Ref(instance->GetValueGrid());
    attempt([&] { LoadLayers(content); });
    if (!themeLayer_) {  // Its file is gone, so the values are bound to another layer.
      loaded_ = content = Content::All;
      mustBuild_ = true;
    }
  }
  attempt([&] { resize(instance->mapAspect); });
  if (content == Content::All) return BuildMap();
  if (isThere) return 0;
  attempt([&] { showTitle(); });  // The map lies below it.
  ApplyView();
  return 0;
}

void DSMapControlBase::resize(double aspect) {
  constexpr int32_t kHeight = 600;
  // The height is fixed and the width follows: an aspect of 1.5 gives 900 by 600 pixels.
  window_ = {int32_t(aspect * kHeight), kHeight};
  control_.call(Control::Resize, {window_.cx, window_.cy});
}

const MapStyleSettings& DSMapControlBase::style() const {
  static const MapStyleSettings kPlain;
  const RDMapStyle* own = instance_->GetMapStyle();
  return own ? own->settings : kPlain;
}

}  // namespace mapDrawing
}  // namespace vr
