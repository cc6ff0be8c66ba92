// An object of another program, and the picture in a field of each record.
#pragma once
#include "automation/pictures/graphic_object_proxy.h"
#include "report/objects/blob_object.h"
#include "report/objects/ole_object.h"
#include "served/IBlobFieldObject.h"
#include "served/IVROleObject.h"

namespace vr {

class RDOleObjectProxy
    : public Faces<RDOleObjectProxy, ProxyOf<RDOleObject, RDGraphicObjectProxy>, IVROleObject> {
 public:
  using Faces::Faces;

  // ---- What is shown in the object's place for one printing of its section. Only a handler of the section's
  // format event may ask and say it; to others these answer E_ACCESSDENIED.
  Result<ComPtr<IPictureDisp>> FormattedPicture() const;  // E_NOTIMPL as long as none is set
  Status SetFormattedPicture(IPictureDisp*);
  Status SetOleLocation(const std::string& path);  // a picture, or any other file as an icon
};

class RDBlobFieldObjectProxy
    : public Faces<RDBlobFieldObjectProxy, ProxyOf<RDBlobFieldObject, RDGraphicObjectProxy>,
                   IBlobFieldObject> {
 public:
  using Faces::Faces;
  RDFieldDefinition* Field() const { return object().GetFieldDefinition(); }
};

}  // namespace vr
