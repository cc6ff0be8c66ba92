//   174 { 158 }     the crops and scales follow the common parts, in their own record
#include "report/objects/picture_object.h"

#include "framework/draw/draw_context.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kGraphicTag = 174;
constexpr int32_t kFirstCropScaleProperty = 237, kLastCropScaleProperty = 242;

}  // namespace

// The notice is made before anything changes, so it is given the old rectangle. A missing natural
// size is worked back from the present size with the old scale, which is why that also comes
// before the new scale is stored. The base SetSize is called because the override would fit the
// scale again and lose the wanted one. If the size stays the same or there is no report, clients
// are told of the crops and scales alone.
void RDGraphicObject::ComputeCropScale(const PictureScale& wanted) {
  const Size before = GetSize();
  ObjectSectionNotice notice(*this, GetSection(), GetFullRect(), HasVariableLook(), 0);
  const Size natural = GetNaturalSize().value_or(scale_.UnscaleSize(before));
  scale_ = wanted;
  RDReportObject::SetSize(scale_.Apply(natural));
  RDReportDefinition* report = GetReportDefinition();
  if (report && GetSize() != before)
    report->Notify(ChangeObjectMoved, &notice);
  else
    RaiseCropScaleChanges();
}

// The order matters. SetRect ends in the virtual SetSize, which derives the scale from the natural
// size and the crops, so both must be in place by then.
void RDGraphicObject::RestorePictureGeometry(Size natural, const Rect& crop, const Rect& place) {
  SetNaturalSize(natural);
  scale_.crop = crop;
  SetRect(place);
}

void RDGraphicObject::SetSize(Size size) {
  // Kept at the first resizing in a format event only. A second one would otherwise store the
  // handler's scale as that of the design.
  if (inFormatEvent() && !designScale_) designScale_ = scale_;
  if (auto natural = GetNaturalSize()) {
    // What gives its length already stays: its scale may be finer than what follows from that, and its crops
    // may leave less than who drags an edge can leave.
    const Size shown = scale_.Apply(*natural);
    // The fit is made on a copy, and each direction is taken over only if its length changes. If
    // 1000 by 500 shows and 1000 by 800 is asked for, scaleY and the top and bottom crops change,
    // while scaleX and the left and right crops stay exactly as they were.
    PictureScale fitting = scale_;
    fitting.ClampCrop(*natural);
    fitting.SetScale(*natural, size);
    if (shown.cx != size.cx) {
      scale_.scaleX = fitting.scaleX;
      scale_.crop.left = fitting.crop.left;
      scale_.crop.right = fitting.crop.right;
    }
    if (shown.cy != size.cy) {
      scale_.scaleY = fitting.scaleY;
      scale_.crop.top = fitting.crop.top;
      scale_.crop.bottom = fitting.crop.bottom;
    }
  }
  RDReportObject::SetSize(size);
}

void RDGraphicObject::ClearFormattingState() {
  // The exchange empties designScale_ as it hands back the value, so the next format event can
  // keep the design's scale anew. The base class then drops the size that went with the handler's
  // scale.
  if (designScale_) scale_ = *std::exchange(designScale_, std::nullopt);
  RDReportObject::ClearFormattingState();
}

// Fires for the ids 237 to 242, both included, whichever of the six values has really changed.
void RDGraphicObject::RaiseCropScaleChanges() {
  for (int32_t id = kFirstCropScaleProperty; id <= kLastCropScaleProperty; ++id) FirePropertyChange(id);
}

bool drawCropped(QMDrawContext& context, const Rect& box, const PictureScale& scale, Size natural,
                 const std::function<bool(const Rect&)>& draw) {
  const Rect whole = scale.PlacePicture(box.topLeft(), natural);
  if (!scale.Cuts()) return draw(whole);
  // The clip must not outlast this picture, or what is drawn next would be cut to its box too. The
  // result of `draw` is therefore held until the device context is restored, also when drawing
  // fails.
  const int saved = context.GetDC()->SaveDC();
  context.IntersectClipRect(box);
  const bool drawn = draw(whole);
  context.GetDC()->RestoreDC(saved);
  return drawn;
}

// ---- Stored forms

ErrorCode RDGraphicObject::SaveFields(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kGraphicTag, kRecordVersion, 1)) return e;
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  return stream.EndRecord();
}

ErrorCode RDGraphicObject::LoadFromStream(QMTSLVStream& stream) {
  if (auto e = enterRecord(stream, kGraphicTag)) return e;
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  return stream.EndReadRecord();
}

ErrorCode RDGraphicObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveParts(stream)) return e;
  return scale_.Save(stream);
}

ErrorCode RDGraphicObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  if (auto e = RDReportObject::LoadParts(stream, section)) return e;
  return scale_.Read(stream);
}

ErrorCode RDGraphicObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDReportObject::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  return scale_.Serialize(archive);
}

// Storing and loading both call scale_.Serialize, so the direction comes from the archive. The
// base class's part goes first in both, and the two orders must stay alike.
ErrorCode RDGraphicObject::StoreToArchive(QMArchive& archive) {
  if (auto e = RDReportObject::StoreToArchive(archive)) return e;
  return scale_.Serialize(archive);
}

ErrorCode RDGraphicObject::LoadFromArchive(QMArchive& archive, const DataObject* data, RDSection* section) {
  if (auto e = RDReportObject::LoadFromArchive(archive, data, section)) return e;
  return scale_.Serialize(archive);
}

// Meant as the `more` step of writeBoundsRecord, as in RDOleObject::WriteBounds, so that the name
// follows the bounds inside the same record.
ErrorCode RDGraphicObject::writeNameInPage(QMTSLVStream& stream) {
  if (auto e = stream.WriteByte(0)) return e;  // It means nothing (see writeBoundsRecord).
  return stream.WriteStringInCharset(GetName());
}

}  // namespace vr
