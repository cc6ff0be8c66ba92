// What objects that show a picture share: it has a natural size, of which the sides are cut and the rest
// scaled.
#pragma once
#include "framework/picture/picture_scale.h"
#include "report/objects/report_object.h"

namespace vr {

class RDGraphicObject : public RDReportObject {
 public:
  const PictureScale& GetCropScale() const { return scale_; }
  void ComputeCropScale(const PictureScale&);  // The object's size follows the new scale.
  void RestoreCropScale(const PictureScale& scale) { scale_ = scale; }  // The size stays.
  // Gives a new object all three at once. The scale follows from them.
  void RestorePictureGeometry(Size natural, const Rect& crop, const Rect& place);
  void SetSize(Size) override;  // The scale follows the new size.
  virtual void SetNaturalSize(Size) {}
  // Whether it may take more or less room on a page than in the design. Notices of its changes say so.
  bool HasVariableLook() const { return MayGrow() || HasConditionalFormulas(); }
  void RaiseCropScaleChanges();  // Tells clients that crops and scales have changed.
  void ClearFormattingState() override;

  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToArchive(QMArchive&) override;
  ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*) override;

 protected:
  RDGraphicObject() = default;
  explicit RDGraphicObject(RDSection* section) : RDReportObject(section) {}

  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;
  ErrorCode writeNameInPage(QMTSLVStream&);

  PictureScale scale_;

 private:
  std::optional<PictureScale> designScale_;  // while a size from a format event holds
};

// `draw` gets the place of the whole picture; what is cut away does not show.
bool drawCropped(QMDrawContext&, const Rect& box, const PictureScale&, Size natural,
                 const std::function<bool(const Rect&)>& draw);

}  // namespace vr
