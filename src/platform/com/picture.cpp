/*
 * Holds a picture that is empty, a bitmap or a metafile, and answers clients both through IPicture
 * and through IDispatch. The constant tables describe four read-only properties; a dispatched call
 * of one of them arrives in `call`, which forwards it to the matching IPicture getter. The content
 * is set at construction and not changed afterwards, so handle, type, size, file bytes and drawing
 * all follow from it.
 */
#include "platform/com/picture.h"

#include <variant>

#include "platform/base/units.h"
#include "platform/com/class_factory.h"
#include "platform/com/object.h"
#include "platform/com/type_table.h"
#include "platform/draw/dc.h"
#include "platform/storage/storage.h"

namespace vr {
namespace {

constexpr char kTexts[] = "\0StdPicture\0IPictureDisp\0Handle\0Type\0Width\0Height";
consteval uint32_t at(std::string_view name) {
  return textAt(kTexts, name);
}
// The rows are shared: Handle, Width and Height use the 32-bit one, Type the 16-bit one. Name 0 is
// the empty text at the start of kTexts.
constexpr Arg kArgs[] = {{0, VT_BYREF | VT_I4, 0, ArgOut | ArgResult},
                         {0, VT_BYREF | VT_I2, 0, ArgOut | ArgResult}};
constexpr Member kMembers[] = {
    // name, id, its case in `call`, the first of its arguments in kArgs, their number
    {at("Handle"), 0, 0, 0, 1, MemberGet},
    {at("Type"), 3, 1, 1, 1, MemberGet},
    {at("Width"), 4, 2, 0, 1, MemberGet},
    {at("Height"), 5, 3, 0, 1, MemberGet},
};
constexpr auto kIndex = indexOf(kMembers, kTexts);
// `self` must be the pointer that dispatchTarget gives, an IPicture, because the cast from void*
// cannot adjust it. The cases are the slots in kMembers, not the ids: Width has id 4 but case 2.
HRESULT call(void* self, uint16_t member, VARIANT* args) {
  IPicture& picture = *static_cast<IPicture*>(self);
  switch (member) {
    case 0: return picture.get_Handle(static_cast<uint32_t*>(args[0].byref));
    case 1: return picture.get_Type(args[0].piVal);
    case 2: return picture.get_Width(args[0].plVal);
    case 3: return picture.get_Height(args[0].plVal);
  }
  return E_UNEXPECTED;
}
const Type* const kTypes[] = {&IPictureDisp::type};
constexpr TypeLibrary kLibrary{
    .name = at("StdPicture"), .major = 2, .count = 1, .texts = kTexts, .args = kArgs, .types = kTypes};

// Shared by all pictures and atomic, so that pictures made at the same time get different handles.
// The first is 1; 0 is left for empty pictures.
std::atomic<uint32_t> lastHandle{0};

class StdPicture : public Parts<CCmdTarget, IPicture, DispatchOver<IPictureDisp>> {
 public:
  using Content = std::variant<std::monostate, Bitmap, Metafile>;
  StdPicture() : handle_(0) {}
  // The handle reads `content_`, so `content_` must stay declared before `handle_`: members are
  // initialised in the order of their declaration.
  explicit StdPicture(Content content)
      : content_(std::move(content)), handle_(content_.index() ? ++lastHandle : 0) {}

  HRESULT get_Handle(uint32_t* out) override { return answer(handle_, out); }
  HRESULT get_Type(int16_t* out) override {
    // Indexed by the variant's alternative, so the order must be that of Content; the assertion
    // compares only the counts. A metafile is alternative 2 and answers PICTYPE_ENHMETAFILE, which
    // is 4.
    constexpr int16_t kTypeOf[] = {PICTYPE_NONE, PICTYPE_BITMAP, PICTYPE_ENHMETAFILE};
    static_assert(std::size(kTypeOf) == std::variant_size_v<Content>);
    return answer(kTypeOf[content_.index()], out);
  }
  HRESULT get_Width(int32_t* out) override { return answer(size().cx, out); }
  HRESULT get_Height(int32_t* out) override { return answer(size().cy, out); }

  HRESULT SaveAsFile(IStream* stream, int32_t* size) override {
    if (!stream) return E_POINTER;
    std::string bytes;
    if (auto* bitmap = std::get_if<Bitmap>(&content_))
      bytes = writeBitmapFile(*bitmap);
    else if (auto* metafile = std::get_if<Metafile>(&content_))
      bytes = metafile->bytes();
    // The size goes out as a signed 32-bit number. An empty picture passes with 0 bytes.
    if (bytes.size() > INT32_MAX) return E_FAIL;
    if (size) *size = int32_t(bytes.size());
    return stream->Write(bytes.data(), uint32_t(bytes.size()));
  }

  HRESULT Render(HDC handle, const Rect& to) override {
    CDC* dc = CDC::from(handle);
    if (!dc) return E_INVALIDARG;
    if (auto* bitmap = std::get_if<Bitmap>(&content_))
      dc->DrawBitmap(*bitmap, to, {0, 0, bitmap->width(), bitmap->height()});
    else if (auto* metafile = std::get_if<Metafile>(&content_))
      dc->PlayMetafile(*metafile, to);
    return S_OK;
  }

 protected:
  void* dispatchTarget() override { return static_cast<IPicture*>(this); }

 private:
  // Pixels over dots per inch give inches: 96 pixels at 96 dpi come to kHundredthsPerInch. A
  // metafile brings its own size.
  Size size() const {  // hundredths of a millimetre
    if (auto* bitmap = std::get_if<Bitmap>(&content_))
      return {MulDiv(bitmap->width(), kHundredthsPerInch, bitmap->dpiX),
              MulDiv(bitmap->height(), kHundredthsPerInch, bitmap->dpiY)};
    auto* metafile = std::get_if<Metafile>(&content_);
    return metafile ? metafile->size() : Size();
  }

  Content content_;
  uint32_t handle_;
  ModuleLock inUse_;
};

}  // namespace

const Type IPictureDisp::type{.iid = IPictureDisp::iid,
                              .name = at("IPictureDisp"),
                              .kind = TypeDispatch,
                              .count = std::size(kMembers),
                              .members = kMembers,
                              .call = call,
                              .library = &kLibrary,
                              .index = kIndex.slots};

ComPtr<IPicture> OleCreatePicture() {
  return ComPtr<IPicture>(new StdPicture);
}
ComPtr<IPicture> OleCreatePicture(Bitmap bitmap) {
  return ComPtr<IPicture>(new StdPicture(std::move(bitmap)));
}
ComPtr<IPicture> OleCreatePicture(Metafile metafile) {
  return ComPtr<IPicture>(new StdPicture(std::move(metafile)));
}

}  // namespace vr
