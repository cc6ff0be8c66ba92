// The Format Editor for pictures, with a page for what is cut away from them, and for their size.
#pragma once
#include "designer/format/object_sheet.h"
#include "framework/picture/picture_scale.h"

namespace vr {

class RDGraphicObject;

class VPicturePage : public QMPropertyPage {
 public:
  explicit VPicturePage(const RDGraphicObject&);
  const PictureScale& GetCropInfo() const { return scale_; }
  bool IsChanged() const { return scale_ != before_; }

 protected:
  void DoDataExchange(CDataExchange&) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  void follow(uint16_t edit);
  void reset();
  void check(CDataExchange&) const;

  const PictureScale before_;
  PictureScale scale_ = before_;
  const Size natural_;
  Size size_ = scale_.Apply(natural_);
  uint16_t typing_ = 0;  // The edit in which the user types keeps its text.
};

class VPictureFormatSheet : public VObjectPropertySheet {
 public:
  VPictureFormatSheet(CWnd* parent, RDGraphicObject&, FormatTab start = FormatTab::Common);
  void CollectChanges(FormatCommands&) const override;

 private:
  VPicturePage picture_;
};

}  // namespace vr
