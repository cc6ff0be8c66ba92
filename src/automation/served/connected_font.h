// The font of an object as its clients hold it: an IFontDisp whose changes change the object.
//
//   ConnectedFont font_{*this, [this](LogicalFont& font) { return ApplyFont(font); }};
#pragma once
#include "automation/served/body.h"
#include "framework/draw/logical_font.h"
#include "platform/com/font.h"

namespace vr {

class ConnectedFont {
 public:
  // `apply` gives the object a font of the report. It is called when the client changes the font object,
  // which is refused in any other state than the needed one.
  ConnectedFont(ServedBody&, std::function<Status(LogicalFont&)> apply, Need = Need::Editable);
  ConnectedFont(const ConnectedFont&) = delete;
  ~ConnectedFont();

  // The same object each time, until it is replaced or dropped. It begins as the font that is in force.
  Result<ComPtr<IFontDisp>> Get(const LogicalFont* inForce);
  // Takes a client's font object in its place, and gives the object its font.
  Status Put(IFontDisp*);
  Status Hold(IFontDisp*);  // The same for an object that has the font already.
  // The object has this font now. One that Get has made follows, and stays connected: a handler that keeps it
  // can change the font for each record. A client's own is dropped.
  void Refresh(const LogicalFont* inForce);
  void Drop();  // The next Get makes a new one.

 private:
  class Sink;
  Status connect(ComPtr<IFontDisp>);
  Status applyFont(IFontDisp&);
  bool isFontObjectOf(const LogicalFont*) const;
  LogicalFont* reportFont(IFont&) const;  // null when none can be made of it

  ServedBody& body_;
  std::function<Status(LogicalFont&)> apply_;
  Need need_;
  ComPtr<IFontDisp> font_;
  bool isOwn_ = false;  // Get has made it.
  Kept<Sink> sink_;
  uint32_t cookie_ = 0;
};

}  // namespace vr
