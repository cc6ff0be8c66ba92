// The streams of an object's storage that do not belong to its program:
//
//   "\1CompObj"      what it is: 28 bytes (the last 16: class), user type, clipboard format, program id, each
//                    a u32 size and text with its final 0; then 0x71B239F4 and the same three in UTF-16
//   "\1Ole"          whether it is linked, and to what
//   "\2OlePres000"   and following: its pictures
//   "CONTENTS"       a static object's picture, as a file; some programs keep their own picture there too
#include "platform/ole/stored_object.h"

#include "platform/base/text.h"
#include "platform/draw/dc.h"
#include "platform/ole/byte_reader.h"
#include "platform/ole/status.h"

namespace vr {
namespace {

constexpr std::string_view kClassStream = "\1CompObj", kOleStream = "\1Ole", kPictureStream = "\2OlePres",
                           kContents = "CONTENTS";
constexpr uint32_t kExclusive = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
constexpr uint32_t kUnicodeMark = 0x71B239F4;

// load() searches these rows by class to recognise a static object, storeStatic() by format to
// choose the class and user type to write.
struct StaticClass {
  GUID clsid;
  ClipFormat format;
  const char* userType;
};
constexpr StaticClass kStaticClasses[] = {
    {CLSID_StaticDib, CF_DIB, "Picture (Device Independent Bitmap)"},
    {CLSID_StaticMetafile, CF_METAFILEPICT, "Picture (Metafile)"},
    {CLSID_StaticEnhMetafile, CF_ENHMETAFILE, "Picture (Enhanced Metafile)"},
};

// Builds "\1CompObj" in the order in which readClass() takes it apart. Three numbers of 4 bytes
// and the class of 16 make the 28 bytes at its beginning.
std::string classStream(const ObjectClass& c) {
  std::string out;
  // What stands before the class is always the same; readers skip it.
  for (uint32_t v : {0xFFFE0001u, 0x00000A03u, 0xFFFFFFFFu}) appendNumber(out, v);
  appendNumber(out, c.clsid);
  auto text = [&](const std::string& t) {
    // An empty text is only the size 0. Otherwise the size counts the final 0 too: "Abc" is
    // written as 4 and four bytes.
    if (t.empty())
      appendNumber(out, uint32_t(0));
    else
      appendCounted(out, toCodePage(t) + '\0');
  };
  text(c.userType);
  appendNumber(out, uint32_t(0));
  text(c.progId);
  appendNumber(out, kUnicodeMark);
  // The null pointer holds the place of the clipboard format between the two texts. Sizes are in
  // bytes, not characters: "Abc" with its final 0 takes 8.
  for (const std::string* t : {&c.userType, static_cast<const std::string*>(nullptr), &c.progId}) {
    std::u16string wide = t && !t->empty() ? toUtf16(*t) + u'\0' : std::u16string();
    appendCounted(out, {reinterpret_cast<const char*>(wide.data()), wide.size() * 2});
  }
  return out;
}

// The class that the storage itself carries comes first; the one in the stream serves only if the
// storage has none. Without the stream the texts stay empty.
ObjectClass readClass(IStorage& storage) {
  ObjectClass c;
  if (StorageStat stat; succeeded(storage.Stat(stat))) c.clsid = stat.clsid;
  auto stream = readStream(storage, kClassStream);
  if (!stream) return c;
  ByteReader in(*stream);
  in.take(12);
  GUID clsid = in.number<GUID>();
  if (c.clsid == GUID{}) c.clsid = clsid;
  c.userType = fromCodePage(withoutEnd(in.counted()));
  uint32_t format = in.number<uint32_t>();
  in.take(format >= 0xFFFFFFFE ? 4 : format);  // a number follows, or a name of this length
  std::string_view progId = withoutEnd(in.counted());
  if (in.ok()) c.progId = fromCodePage(progId);
  return c;
}

// Index 0 gives "\2OlePres000" and 12 gives "\2OlePres012". From 1000 on nothing is padded, and
// the min keeps the unsigned subtraction from wrapping round.
std::string pictureStream(size_t index) {
  std::string digits = std::to_string(index);
  return std::string(kPictureStream) + std::string(3 - std::min<size_t>(3, digits.size()), '0') + digits;
}

std::optional<Presentation> pictureIn(IStorage& storage, std::string_view stream) {
  auto bytes = readStream(storage, stream);
  if (!bytes) return {};
  return stream == kContents ? readPictureFile(*bytes) : readPresentation(*bytes);
}

}  // namespace

HRESULT writeStream(IStorage& storage, std::string_view name, std::string_view bytes) {
  ComPtr<IStream> stream;
  HRESULT status = storage.CreateStream(name, STGM_CREATE | kExclusive, stream);
  // Write counts in 32 bits, so the bytes go out in pieces of at most 1 GiB. A piece taken only in
  // part is a failure, even if the stream reports success. With no bytes the stream is created and
  // left empty.
  while (succeeded(status) && !bytes.empty()) {
    std::string_view part = bytes.substr(0, 1u << 30);
    uint32_t done = 0;
    status = stream->Write(part.data(), uint32_t(part.size()), &done);
    if (succeeded(status) && done != part.size()) status = STG_E_MEDIUMFULL;
    bytes.remove_prefix(part.size());
  }
  return status;
}

std::optional<std::string> readStream(IStorage& storage, std::string_view name) {
  ComPtr<IStream> stream;
  StorageStat stat;
  if (failed(storage.OpenStream(name, STGM_READ | STGM_SHARE_EXCLUSIVE, stream)) ||
      failed(stream->Stat(stat)))
    return {};
  if (stat.size > INT32_MAX) return {};
  std::string bytes(size_t(stat.size), '\0');
  uint32_t got = 0;
  if (failed(stream->Read(bytes.data(), uint32_t(bytes.size()), &got))) return {};
  bytes.resize(got);
  return bytes;
}

HRESULT StoredObject::load(ComPtr<IStorage> storage, std::unique_ptr<StoredObject>& out) {
  if (!storage) return E_POINTER;
  std::unique_ptr<StoredObject> object(new StoredObject(std::move(storage)));
  object->class_ = readClass(*object->storage_);
  if (auto stream = readStream(*object->storage_, kOleStream)) object->link_ = readOleStream(*stream);
  if (object->link_) object->kind_ = OleKind::Linked;
  // The class is checked last, so an object of a static class is Static even if it has a link.
  for (const StaticClass& c : kStaticClasses)
    if (c.clsid == object->class_.clsid) object->kind_ = OleKind::Static;
  out = std::move(object);
  return S_OK;
}

void StoredObject::findPictures() const {
  // Without a storage the search is not marked as done, so it can still be made after
  // takeStorage(). A listing that fails is marked, and is not repeated until setPresentation()
  // resets the mark.
  if (searched_ || !storage_) return;
  searched_ = true;
  std::vector<StorageStat> elements;
  if (failed(storage_->Elements(elements))) return;
  std::vector<std::string> streams;
  for (const StorageStat& e : elements)
    if (!e.isStorage && (e.name.starts_with(kPictureStream) || e.name == kContents))
      streams.push_back(e.name);
  // The caches first, in their order: what else lies in CONTENTS may be the program's own affair.
  std::sort(streams.begin(), streams.end());
  // "\2" sorts before "C", which puts CONTENTS at the end. A stream that cannot be read or decoded
  // is passed over and gets no entry in pictures_.
  for (const std::string& stream : streams)
    if (auto p = pictureIn(*storage_, stream))
      if (auto decoded = DecodedPresentation::of(*p))
        pictures_.push_back({stream, p->aspect, p->extent, decoded});
}

// The pointer leads into pictures_ and is good only until setPresentation() clears them.
const StoredObject::Picture* StoredObject::picture(uint32_t aspect) const {
  findPictures();
  for (const Picture& p : pictures_)
    if (p.aspect == aspect) return &p;
  return pictures_.empty() ? nullptr : &pictures_.front();
}

std::optional<Size> StoredObject::extent(uint32_t aspect) const {
  const Picture* p = picture(aspect);
  if (!p || !p->extent.cx || !p->extent.cy) return {};
  return p->extent;
}

void StoredObject::Draw(CDC& dc, Rect to, uint32_t aspect) const {
  if (const Picture* p = picture(aspect)) return p->decoded->Draw(dc, to);
  dc.FrameRect(to, Brush{});
}

// Reads the stream again, since pictures_ keeps only the decoded form. Between handOffStorage()
// and takeStorage() it therefore answers nothing, while Draw() goes on with pictures found before.
std::optional<Presentation> StoredObject::presentation(uint32_t aspect) const {
  const Picture* p = picture(aspect);
  if (!p || !storage_) return {};
  return pictureIn(*storage_, p->stream);
}

std::optional<std::string> StoredObject::data(ClipFormat format) const {
  auto p = presentation();
  if (!p) return {};
  COleDataSource source;
  source.CacheGlobalData(p->format, std::move(p->data));
  return source.data(format);
}

HRESULT StoredObject::setPresentation(const Presentation& p) {
  if (!storage_) return STG_E_REVERTED;
  findPictures();
  std::string stream;
  // Of several pictures the first is shown, so it is the one to replace. In CONTENTS an embedded object has
  // data of its program, which stay.
  for (const Picture& old : pictures_)
    if (stream.empty() && old.aspect == p.aspect && (old.stream != kContents || kind_ == OleKind::Static))
      stream = old.stream;
  // Tries 000, 001 and so on until no stream can be read under the name. An embedded object whose
  // only picture is in CONTENTS gets "\2OlePres000". That sorts before CONTENTS, so for the same
  // aspect it is the one found from then on.
  if (stream.empty())
    for (size_t i = 0; stream.empty(); ++i)
      if (!readStream(*storage_, pictureStream(i))) stream = pictureStream(i);
  HRESULT status =
      writeStream(*storage_, stream, stream == kContents ? writePictureFile(p) : writePresentation(p));
  // The list is dropped even if the write failed, as the stream may have changed by then. The next
  // question searches the storage again.
  pictures_.clear();
  searched_ = false;
  return status;
}

HRESULT StoredObject::setLink(const LinkSource& link) {
  if (!storage_) return STG_E_REVERTED;
  link_ = link;
  return writeStream(*storage_, kOleStream, writeOleStream(&link));
}

HRESULT StoredObject::save(IStorage& to) {
  if (!storage_) return STG_E_REVERTED;
  HRESULT status = S_OK;
  // setPresentation() and setLink() write to the storage at once, so a save to that same storage
  // has nothing left to do.
  if (&to != storage_.get()) {
    status = storage_->CopyTo(to);
    // The class may have come from "\1CompObj" alone; the copy then carries it itself too.
    if (succeeded(status)) status = to.SetClass(class_.clsid);
  }
  return status;
}

void StoredObject::takeStorage(ComPtr<IStorage> storage) {
  storage_ = std::move(storage);
}

// Stops at the first failure and leaves what is written by then. "\1Ole" is written even without a
// link.
HRESULT storeObject(IStorage& to, const ObjectClass& c, const Presentation* picture, const LinkSource* link) {
  HRESULT status = to.SetClass(c.clsid);
  if (succeeded(status)) status = writeStream(to, kClassStream, classStream(c));
  if (succeeded(status)) status = writeStream(to, kOleStream, writeOleStream(link));
  if (succeeded(status) && picture) status = writeStream(to, pictureStream(0), writePresentation(*picture));
  return status;
}

HRESULT storeStatic(IStorage& to, const Presentation& picture) {
  for (const StaticClass& c : kStaticClasses) {
    if (c.format != picture.format) continue;
    // Other programs look for an enhanced metafile in the presentation, and for the others in CONTENTS.
    bool asFile = picture.format != CF_ENHMETAFILE;
    HRESULT status = storeObject(to, {c.clsid, c.userType, {}}, asFile ? nullptr : &picture);
    // A bitmap or an old metafile lands only in CONTENTS; an enhanced one has already been stored
    // by storeObject() as "\2OlePres000".
    return failed(status) || !asFile ? status : writeStream(to, kContents, writePictureFile(picture));
  }
  return DV_E_FORMATETC;
}

}  // namespace vr
