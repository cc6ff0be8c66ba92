// Styles of windows and of the plain controls. Templates say the same in words of their own (res/resource.h).
//
// A program may set them all, but some change nothing here, such as WS_CLIPCHILDREN. WS_GROUP and WS_TABSTOP
// are for controls; for windows of their own the same bits are WS_MINIMIZEBOX and WS_MAXIMIZEBOX.
#pragma once
#include <cstdint>

namespace vr {

// WS_CAPTION is WS_BORDER and WS_DLGFRAME together, so a test for a caption must compare both
// bits: a plain & is also nonzero for a border alone. WS_OVERLAPPEDWINDOW joins the caption,
// system menu, thick frame and both box bits. The WS_EX_ values belong in a separate word, since
// they reuse bits: WS_EX_CONTROLPARENT equals WS_TABSTOP.
inline constexpr uint32_t WS_OVERLAPPED = 0, WS_POPUP = 0x80000000, WS_CHILD = 0x40000000,
                          WS_MINIMIZE = 0x20000000, WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000,
                          WS_CLIPSIBLINGS = 0x04000000, WS_CLIPCHILDREN = 0x02000000,
                          WS_MAXIMIZE = 0x01000000, WS_CAPTION = 0x00C00000, WS_BORDER = 0x00800000,
                          WS_DLGFRAME = 0x00400000, WS_VSCROLL = 0x00200000, WS_HSCROLL = 0x00100000,
                          WS_SYSMENU = 0x00080000, WS_THICKFRAME = 0x00040000, WS_GROUP = 0x00020000,
                          WS_TABSTOP = 0x00010000, WS_MINIMIZEBOX = 0x00020000, WS_MAXIMIZEBOX = 0x00010000,
                          WS_OVERLAPPEDWINDOW = 0x00CF0000, WS_EX_DLGMODALFRAME = 1, WS_EX_TOPMOST = 8,
                          WS_EX_TRANSPARENT = 0x20, WS_EX_TOOLWINDOW = 0x80, WS_EX_WINDOWEDGE = 0x100,
                          WS_EX_CLIENTEDGE = 0x200, WS_EX_CONTEXTHELP = 0x400, WS_EX_CONTROLPARENT = 0x10000,
                          WS_EX_STATICEDGE = 0x20000;
// The low five bits are a number and not flags: SS_ICON is 3, which is also SS_CENTER | SS_RIGHT.
// Mask with SS_TYPEMASK and compare; the values from SS_NOPREFIX on are single bits.
inline constexpr uint32_t SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_ICON = 3, SS_BLACKRECT = 4,
                          SS_GRAYRECT = 5, SS_WHITERECT = 6, SS_BLACKFRAME = 7, SS_GRAYFRAME = 8,
                          SS_WHITEFRAME = 9, SS_LEFTNOWORDWRAP = 0xC, SS_OWNERDRAW = 0xD, SS_BITMAP = 0xE,
                          SS_ETCHEDHORZ = 0x10, SS_ETCHEDVERT = 0x11, SS_ETCHEDFRAME = 0x12,
                          SS_TYPEMASK = 0x1F, SS_NOPREFIX = 0x80, SS_NOTIFY = 0x100, SS_CENTERIMAGE = 0x200,
                          SS_SUNKEN = 0x1000;
// ES_LEFT is 0 and cannot be tested with &; it means that neither ES_CENTER nor ES_RIGHT is set.
inline constexpr uint32_t ES_LEFT = 0, ES_CENTER = 1, ES_RIGHT = 2, ES_MULTILINE = 4, ES_UPPERCASE = 8,
                          ES_LOWERCASE = 0x10, ES_PASSWORD = 0x20, ES_AUTOVSCROLL = 0x40,
                          ES_AUTOHSCROLL = 0x80, ES_NOHIDESEL = 0x100, ES_READONLY = 0x800,
                          ES_WANTRETURN = 0x1000, ES_NUMBER = 0x2000;
// The kind is the number under BS_TYPEMASK. BS_CENTER is BS_LEFT | BS_RIGHT and BS_VCENTER is
// BS_TOP | BS_BOTTOM, so test both bits of a pair before taking one alone as an alignment.
inline constexpr uint32_t BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_AUTOCHECKBOX = 3, BS_AUTO3STATE = 6,
                          BS_GROUPBOX = 7, BS_AUTORADIOBUTTON = 9, BS_OWNERDRAW = 0xB, BS_TYPEMASK = 0xF,
                          BS_LEFTTEXT = 0x20, BS_ICON = 0x40, BS_BITMAP = 0x80, BS_LEFT = 0x100,
                          BS_RIGHT = 0x200, BS_CENTER = 0x300, BS_TOP = 0x400, BS_BOTTOM = 0x800,
                          BS_VCENTER = 0xC00, BS_PUSHLIKE = 0x1000, BS_NOTIFY = 0x4000, BS_FLAT = 0x8000;
// Each value is a bit of its own, so they combine freely.
inline constexpr uint32_t LBS_NOTIFY = 1, LBS_SORT = 2, LBS_MULTIPLESEL = 8, LBS_OWNERDRAWFIXED = 0x10,
                          LBS_OWNERDRAWVARIABLE = 0x20, LBS_USETABSTOPS = 0x80, LBS_NOINTEGRALHEIGHT = 0x100,
                          LBS_MULTICOLUMN = 0x200, LBS_EXTENDEDSEL = 0x800, LBS_NOSEL = 0x4000;
// CBS_DROPDOWNLIST contains the bit of CBS_DROPDOWN, so only a comparison of the low two bits
// tells them apart. CBS_SORT has the value of LBS_NOINTEGRALHEIGHT, so list box and combo box
// styles cannot be interchanged.
inline constexpr uint32_t CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3, CBS_OWNERDRAWFIXED = 0x10,
                          CBS_OWNERDRAWVARIABLE = 0x20, CBS_AUTOHSCROLL = 0x40, CBS_SORT = 0x100,
                          CBS_NOINTEGRALHEIGHT = 0x400;

}  // namespace vr
