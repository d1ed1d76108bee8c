#pragma once

#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/textedit/services/interactive_context.h"

#include <memory>
#include <vector>

class PeluFontService;
class PeluGfxEnv;
class PeluTextEditClient;
class PeluTextEditCtrl;
class PeluTextHandler;
class xqGfxAttrPool;

// The edit of one widget's text with the plug-in's own control. It owns itself from
// CreateInPlaceEdit until it has ended.
class PLTSPeluInteractiveContext final : public PLTSInteractiveContext {
public:
    // Keeps the context and its control for as long as it lives, whatever the client does
    // meanwhile.
    class Call {
    public:
        explicit Call(PLTSPeluInteractiveContext& context);
        ~Call();
        Call(const Call&) = delete;
        Call& operator=(const Call&) = delete;

    private:
        PLTSPeluInteractiveContext& context_;
    };

    PLTSPeluInteractiveContext(const TextEditParams& params, PDAnnot annotation);
    ~PLTSPeluInteractiveContext() override;

    // Makes the control and all that it needs, and becomes the document's selection. False when the
    // host refuses that.
    bool InitInPlaceEdit(PageView pageView, std::unique_ptr<PeluTextEditClient> client,
        bool externallyDriven, bool xfaDocument);

    PeluTextEditCtrl& getControl() const { return *control_; }
    PeluTextHandler& getHandler() const { return *handler_; }
    PeluGfxEnv& getEnvironment() const { return *environment_; }
    PeluFontService& getFontService() const { return *fontService_; }
    const TextEditParams& getParams() const { return params_; }
    PDAnnot getAnnot() const { return annotation_; }
    PageView getPageView() const;

    void setInsets(const FixedRect& insets); // of the text, from the widget's edges
    // A new form of a scratch document with the text that meets the rectangle, or all for an empty
    // one. The rectangles are in text space.
    CosObj renderContent(const FixedRect& rect, std::vector<FixedRect>& highlights);
    // Fonts that were used first in this edit become known to the form.
    void addFontsToForm(PDDoc document);

    bool canCut() override;
    void cut() override;
    bool canCopy() override;
    void copy() override;
    bool canPaste() override;
    void paste() override;
    bool canClear() override;
    void clear() override;
    bool canSelectAll() override;
    void selectAll() override;
    bool handleKey(std::u16string_view characters, std::int16_t modifiers) override;
    void showContextMenu(std::int32_t x, std::int32_t y) override;
    void setActive(bool active) override;
    void selectionLost() override;
    CosDoc getCosDocument() override { return cosDocument_; }
    bool isEditable() override { return has(TextEditParams::editable); }
    bool allowsRichText() override { return isEditable() && has(TextEditParams::richText); }
    bool isSpellCheckOn() override;
    bool hidesLookUp() override { return params_.attrs.passwordChar != 0; }
    std::int8_t getContentKind() override { return static_cast<std::int8_t>(params_.richMode); }
    CAS::Text getTitle() override;
    bool allowsTextDirection() override { return has(TextEditParams::rtlUI); }
    bool allowsDigitChoice() override;
    bool allowsNativeDigits() override { return has(TextEditParams::digitsUI); }
    char32_t getNativeDigitZero() override;
    bool getAttribute(TextAttributeId id, TextAttributeValue& value) override;
    void setAttribute(TextAttributeId id, const TextAttributeValue& value) override;
    void clearFormatting() override;
    void replaceRange(const CAS::Text& text, std::uint32_t start, std::uint32_t end) override;
    void refreshSpelling() override;
    bool getMisspelledWordAt(std::int32_t x, std::int32_t y, CAS::Text& word, std::uint32_t& start,
        std::uint32_t& end) override;
    CAS::Text getText() override;
    void setText(const CAS::Text& text) override;
    std::uint32_t getCharCount() override;
    void refreshAfterUndo() override;
    CAS::Text getSelectedText() override;
    void replaceSelectedText(const CAS::Text& text) override;
    CAS::Text getLinkAddress() override;
    void setLinkAddress(const CAS::Text& address) override;
    void selectLink() override;
    void copyLink() override;
    void removeLink() override;
    bool allowsLinks() override;
    CAS::Text getSelectionFontName() override;
    CharAtCaret getCharAtCaret() override;
    void replaceCharAtCaret(const CAS::Text& text) override;

    bool has(TextEditParams::Flags flag) const { return params_.flags & flag; }

private:
    enum class State { running, endWaits, over };

    void setUpBox();
    void applyInsets(const FixedRect& insets);
    void setUpModes();
    void setUpText();
    void measureEmptyField();
    void stopWaiting();
    void end();
    static void onIdle(void* context);
    static void onPageViewGoing(PageView pageView, void* context);
    static void documentChanged(PDDoc document, void* context);

    TextEditParams params_;
    PDAnnot annotation_;
    CosDoc cosDocument_ = nullptr;
    PeluFontService* fontService_ = nullptr;
    std::unique_ptr<PeluGfxEnv> environment_;
    std::unique_ptr<xqGfxAttrPool> attributePool_;
    std::unique_ptr<PeluTextHandler> handler_;
    std::unique_ptr<PeluTextEditCtrl> control_;
    State state_ = State::running;
    int calls_ = 0; // that are under way
};
