// Objects that show a picture: a part of it, scaled, at the place that the object has on the page. A piece
// that goes on from the page before shows what lies below the part that is printed.
#pragma once
#include "framework/base/pool.h"
#include "framework/picture/picture_scale.h"
#include "output/formatting/objects/formatted_object.h"
#include "platform/base/block.h"
#include "platform/com/com_ptr.h"
#include "platform/com/interfaces.h"

namespace vr {

class BlockPicture;
class DSDataValue;
class QMOleItem;
class RDBlobFieldObject;
class RDOleObject;

// By itself it stands for a value that is no picture, and shows only its border.
class PFFormattedGraphicObject : public PFFormattedObject, public Pooled<PFFormattedGraphicObject> {
 public:
  explicit PFFormattedGraphicObject(RDReportObject& object, PFFormattedSection* section = nullptr)
      : PFFormattedObject(object, section) {}

  bool CanUsePlaceholder() const override { return deferred_ || IsVisible(); }
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  ErrorCode Split(bool& kept, SplitRequest&) override;
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  virtual bool HasPicture() const { return false; }  // once it is formatted
  // Draws all of the picture there. Answers error::notSupported if that fails.
  virtual ErrorCode DrawPicture(QMDrawContext&, const Rect&) { return 0; }
  // The same through a bitmap of half the size, or of less if that is large, for devices that need one.
  // Answers error::notSupported without a printer, whose fonts it takes. Nothing here calls it.
  ErrorCode DrawViaBitmap(QMDrawContext&, const Rect&);
  ErrorCode Save(PageContentWriter& stream, Point offset) override;

 protected:
  ErrorCode resolveAndPlace(const FormatRequest&);
  ErrorCode savePicture(PageContentWriter&, uint16_t tag, Point offset);

  PictureScale scale_;
  Size natural_;  // The size of the whole picture, before it is scaled.
};

// An object of another program, or what a client has put in its place for this record.
class PFFormattedOleObject : public PFFormattedGraphicObject, public Pooled<PFFormattedOleObject> {
 public:
  using Pooled<PFFormattedOleObject>::operator new;
  using Pooled<PFFormattedOleObject>::operator delete;
  explicit PFFormattedOleObject(RDOleObject&, PFFormattedSection* = nullptr);

  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  bool HasPicture() const override;
  ErrorCode DrawPicture(QMDrawContext&, const Rect&) override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

 private:
  RDOleObject& oleObject() const;

  ComPtr<IPicture> picture_;
  std::shared_ptr<QMOleItem> item_;
};

// The picture in a field of the record.
class PFFormattedBlobFieldObject : public PFFormattedGraphicObject,
                                   public Pooled<PFFormattedBlobFieldObject> {
 public:
  using Pooled<PFFormattedBlobFieldObject>::operator new;
  using Pooled<PFFormattedBlobFieldObject>::operator delete;
  explicit PFFormattedBlobFieldObject(RDBlobFieldObject&, PFFormattedSection* = nullptr);
  // Makes a graphic object if the value, which may be null, does not begin as a picture.
  static ErrorCode Create(RDBlobFieldObject&, const DSDataValue*, std::unique_ptr<PFFormattedObject>&);

  void SetValue(Block bytes) { value_ = std::move(bytes); }
  bool IsVisible() const override { return value_ && PFFormattedObject::IsVisible(); }
  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  bool HasPicture() const override { return picture_ != nullptr; }
  ErrorCode DrawPicture(QMDrawContext&, const Rect&) override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

 private:
  Block value_;
  std::shared_ptr<const BlockPicture> picture_;
};

}  // namespace vr
