#pragma once

#include "forms/xfa/layout/layout.h"

// Questions about laid-out objects. Every node may be missing, or left over from an earlier layout.

// Each gives the first piece, or null.
XFALayoutNode FindLayoutNodeInTree(const XFALayoutNode& root, const XFANode& formNode);
XFALayoutNode FindLayoutNode(const XFALayout& layout, const XFANode& formNode);
XFALayoutNode FindLayoutNodeBySOM(
    const XFALayout& layout, const XFANode& context, const xqString& expression);

// Whether the node stands on a page, and what it shows is still part of the form.
bool IsLayoutNodeLive(const XFALayoutNode& node);
std::optional<std::size_t> GetLayoutNodePageIndex(
    const XFALayout& layout, const XFALayoutNode& node);

enum class XFAHitArea { widget, caption, nominal };
// The point is of the page; edges belong to the area.
bool HitTestLayoutNode(const xqMeasurePoint& point, const XFALayoutNode& node, XFAHitArea area);

bool IsFormFieldLayoutNode(const XFALayoutNode& node);
// Null unless it is a form's field that names one. It may be the template's: only read it.
XFANodeImpl* GetUIWidget(const XFALayoutNode& node);
bool IsRichTextEdit(const XFALayoutNode& node);
bool IsMultiLineTextEdit(const XFALayoutNode& node);
// Whether it is a signature field that no other page repeats, so that it can be one of the PDF.
bool IsExportableSignatureField(const XFALayoutNode& node);

enum class XFACaptionSource : bool { box, node }; // the box has only what this piece shows
xqString GetCaptionText(const XFALayoutNode& node, XFACaptionSource source); // plain, or empty
