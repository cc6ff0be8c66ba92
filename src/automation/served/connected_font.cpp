/*
 * Gives clients a live font object and carries changes both ways between it and the report. A
 * client's edit reaches the sink through property notifications, is turned into a font from the
 * report's font manager and goes to the callback given at construction. In the other direction,
 * Refresh rewrites or drops the font object when the font in force differs. One sink serves
 * whichever font object is connected.
 */
#include "automation/served/connected_font.h"

#include "framework/draw/font_manager.h"
#include "framework/objects/connection_point.h"
#include "platform/base/units.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

// The font object may hold it longer than the object lives.
class ConnectedFont::Sink : public Parts<CCmdTarget, IPropertyNotifySink> {
 public:
  explicit Sink(ConnectedFont& owner) : owner_(&owner) {}
  void Leave() { owner_ = nullptr; }

  // Only the object's existence is asked for here; the needed state is tested in OnRequestEdit,
  // before the change. runServed turns exceptions into an HRESULT.
  HRESULT OnChanged(int32_t) override {
    if (!owner_) return E_POINTER;
    ConnectedFont& owner = *owner_;
    return runServed(IFontDisp::iid, owner.body_, Need::Object,
                     [&] { return owner.applyFont(*owner.font_); });
  }
  // S_FALSE vetoes the edit. Only E_ACCESSDENIED leads to it, so a missing owner or a vanished
  // object does not block the font object.
  HRESULT OnRequestEdit(int32_t) override {
    return owner_ && owner_->body_.admits(owner_->need_) == E_ACCESSDENIED ? S_FALSE : S_OK;
  }

 private:
  ConnectedFont* owner_;
};

ConnectedFont::ConnectedFont(ServedBody& body, std::function<Status(LogicalFont&)> apply, Need need)
    : body_(body), apply_(std::move(apply)), need_(need) {}

ConnectedFont::~ConnectedFont() {
  Drop();
  // A sink that is still referenced elsewhere would otherwise keep a dangling pointer to this
  // owner.
  if (sink_) sink_->Leave();
}

Result<ComPtr<IFontDisp>> ConnectedFont::Get(const LogicalFont* inForce) {
  if (!font_) {
    const ComPtr<IFont> made = inForce ? inForce->CreateOleFont() : nullptr;
    if (!made) return E_OUTOFMEMORY;
    if (auto s = connect(made.as<IFontDisp>())) return s;
    // Set after connect, because the Drop inside it clears the flag.
    isOwn_ = true;
  }
  return font_;
}

Status ConnectedFont::Hold(IFontDisp* font) {
  return font ? connect(ComPtr<IFontDisp>(font)) : Status(E_INVALIDARG);
}

Status ConnectedFont::Put(IFontDisp* font) {
  if (auto s = Hold(font)) return s;
  return applyFont(*font);
}

void ConnectedFont::Refresh(const LogicalFont* inForce) {
  if (!font_ || isFontObjectOf(inForce)) return;
  const ComPtr<IFont> held = font_.as<IFont>(), now = inForce ? inForce->CreateOleFont() : nullptr;
  if (!isOwn_ || !held || !now || !describeAnew(*held, describe(*now))) Drop();
}

// What counts is the font that the report has made of it: in whole twips, while its client may ask for less.
bool ConnectedFont::isFontObjectOf(const LogicalFont* inForce) const {
  const ComPtr<IFont> held = font_.as<IFont>(), now = inForce ? inForce->CreateOleFont() : nullptr;
  const LogicalFont* made = held ? reportFont(*held) : nullptr;
  return now && made && describe(*made->CreateOleFont()) == describe(*now);
}

// With fractions of a point: who makes a text of 10.5 points bold changes nothing else.
LogicalFont* ConnectedFont::reportFont(IFont& font) const {
  constexpr int64_t kUnitsPerTwip = 10000 / kTwipsPerPoint;  // A CURRENCY counts ten-thousandths.
  FontManager* fonts = body_.document()->GetReportDefinition()->GetFontManager();
  std::optional<FontKey> key = FontKey::from(font);
  CURRENCY points{};
  if (!fonts || !key || failed(font.get_Size(&points))) return nullptr;
  // Adding half a twip rounds to the nearest: 10.53 points arrive as 105300, and (105300 + 250) /
  // 500 gives 211 twips.
  key->size = int32_t((points.value + kUnitsPerTwip / 2) / kUnitsPerTwip);
  return fonts->GetFont(*key);
}

void ConnectedFont::Drop() {
  if (font_) static_cast<void>(UnadvisePropertyNotifySink(font_.get(), cookie_));
  font_ = nullptr;
  isOwn_ = false;
}

Status ConnectedFont::connect(ComPtr<IFontDisp> font) {
  if (!font) return E_NOINTERFACE;
  // Reconnecting the same object keeps its single subscription and isOwn_ as they are.
  if (font == font_) return {};
  Drop();
  if (!sink_) sink_ = makeKept<Sink>(*this);
  const HRESULT advised =
      AdvisePropertyNotifySink(font.get(), static_cast<IPropertyNotifySink*>(sink_.get()), &cookie_);
  if (failed(advised)) return advised;
  // Stored only once advising has succeeded, so a non-null font_ means that cookie_ is valid for
  // Drop.
  font_ = std::move(font);
  return {};
}

// Changing the object may drop the font object, so it is held until the end.
Status ConnectedFont::applyFont(IFontDisp& changed) {
  const ComPtr<IFontDisp> held(&changed);
  const ComPtr<IFont> font = held.as<IFont>();
  if (!font) return E_NOINTERFACE;
  LogicalFont* shared = reportFont(*font);
  return shared ? apply_(*shared) : Status(E_OUTOFMEMORY);
}

}  // namespace vr
