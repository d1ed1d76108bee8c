/*
 * Walks through the source byte by byte and splits it into runs of text, control words and nested
 * groups. Attributes pass from `current_` to `pending_`, and a flush hands the receiver only what
 * differs from `applied_`. Text, paragraphs and fields force such a flush first, which keeps
 * everything in order. A receiver must be attached before anything is read or inserted.
 */
#include "forms/engine/markup/markup_in.h"

#include "forms/engine/base/char_sets.h"

xqMarkupIn::xqMarkupIn(const xqString& source, const xqMarkupAttr& table)
    : source_(source)
    , table_(table)
{
    resetCurrentAttr();
}

void xqMarkupIn::attach(xqTextMarkupBase& receiver, const xqTextServicePair* services)
{
    legacy_ = receiver.getLegacy() ? *receiver.getLegacy() : xqTextLegacy();
    applied_.init(false);
    pending_.init(false);
    receiver_ = &receiver;
    if (services)
        services_ = *services;
}

void xqMarkupIn::insertText(const xqString& text)
{
    // Returns before the flush, so that empty text doesn't push waiting attributes out.
    if (text.isEmpty())
        return;
    flush(true);
    receiver_->insertText(text);
    atStart_ = false;
}

void xqMarkupIn::setBaseTextAttr(const xqTextAttr& attr)
{
    pending_.applyChanges(attr);
}

void xqMarkupIn::flush(bool force)
{
    // The characters go first, as they were read before the attributes that wait now took effect.
    if (!pendingChars_.empty() && (force || !pending_.isEmpty())) {
        receiver_->insertText(xqString(std::exchange(pendingChars_, {})));
        atStart_ = false;
    }
    if (pending_.isEmpty())
        return;
    xqTextAttr changes;
    // Merges what waits into `applied_` and collects the differences, so that an attribute set
    // twice to the same value is sent once.
    applied_.applyChanges(pending_, &changes);
    pending_.init(false);
    if (!changes.isEmpty())
        receiver_->applyAttr(changes);
}

void xqMarkupIn::insertParagraph()
{
    // Characters that still wait belong before the mark.
    if (!atStart_ || !pendingChars_.empty() || receiver_->forceParagraph()) {
        flush(true);
        receiver_->insertParagraph();
    }
    // The first call at the start may send no mark, but it clears the flag, so a second one does.
    atStart_ = false;
}

void xqMarkupIn::insertField(const xqTextField& field)
{
    flush(true);
    receiver_->insertField(field);
    atStart_ = atStart_ && legacy_.has(xqTextLegacy::fieldKeepsStart);
}

void xqMarkupIn::insertRange(
    const xqTextNestedStream& style, std::size_t start, std::size_t count, const xqTextAttr* attr)
{
    flush(true);
    receiver_->insertRange(style, start, count, false, attr);
    atStart_ = false;
}

// The attributes in force

void xqMarkupIn::resetCurrentAttr()
{
    index_ = runStart_ = 0;
    current_.init(true);
    current_.setTypeface({});
    current_.clearSize();
    for (const auto id : {xqTextAttr::TextIndent, xqTextAttr::MarginLeft, xqTextAttr::MarginRight,
             xqTextAttr::SpaceBefore, xqTextAttr::SpaceAfter, xqTextAttr::LineHeight})
        current_.setMeasurePresent(id, false);
    current_.setVerticalAlignPresent(false);
    current_.setHorizontalAlignPresent(false);
    current_.setTabsPresent(false);
    // Leaves one entry on the stack, so that a `popAttr` without a matching push brings back these
    // initial attributes.
    attrStack_.assign(1, current_);
}

void xqMarkupIn::applyCurrentAttr()
{
    if (!current_.isEmpty())
        setBaseTextAttr(current_);
    // The alignment of a tab stop doesn't outlast this call. `readGroup` saves and restores it for
    // that reason.
    tabAlignment_ = TabAlignment::left;
}

void xqMarkupIn::popAttr()
{
    if (attrStack_.empty())
        return;
    current_ = attrStack_.back();
    attrStack_.pop_back();
    xqTextAttr ofCharacters = current_;
    ofCharacters.reset(false, getLegacy().has(xqTextLegacy::characterLineHeight));
    setBaseTextAttr(ofCharacters);
}

// Sends the waiting characters and the bytes since `runStart_` as one text. In "\~b" the no-break
// space waits and goes out together with the "b".
void xqMarkupIn::flushTextRun()
{
    xqString text(std::exchange(pendingChars_, {}));
    // The index can lie past the end, for instance after a prefix that is the last byte and was
    // skipped with its successor.
    const std::size_t end = std::min(index_, source_.length());
    if (runStart_ < end)
        text.append(
            xqString(source_.view().substr(runStart_, end - runStart_), &GetLatin1Converter()));
    runStart_ = index_;
    if (text.isEmpty())
        return;
    applyCurrentAttr();
    insertText(text);
}

// Control words and groups

void xqMarkupIn::parse()
{
    readGroupContent();
}

// Up to the character that closes the group, where the index stays.
void xqMarkupIn::readGroupContent()
{
    const xqMarkupAttr::Syntax& syntax = table_.getSyntax();
    // Counts open groups beyond the depth limit. Their closing characters are matched here, so
    // they don't end the group being read.
    std::size_t tooDeep = 0;
    while (index_ < source_.length()) {
        const char c = getByte();
        const bool opens = syntax.supportsGroups && c == syntax.groupOpen;
        const bool closes = syntax.supportsGroups && c == syntax.groupClose;
        if (c != syntax.prefix && c != '\r' && !opens && !closes) {
            ++index_;
            continue;
        }
        // Must come before the control word is read, so that the text before it still gets the old
        // attributes.
        flushTextRun();
        if (c == syntax.prefix) {
            readControlWord();
            runStart_ = index_;
            continue;
        }
        if (closes && tooDeep == 0)
            return;
        if (opens && groupDepth_ < maxGroupDepth)
            readGroup();
        else
            tooDeep += opens - closes;
        // Steps over a carriage return, which is dropped, over the bracket of a group that is too
        // deep, or over the closing one where `readGroup` stopped.
        runStart_ = ++index_;
    }
    flushTextRun();
}

// Attributes set inside the group end with it: they are pushed before its content and popped
// afterwards, and the forced flush tells the receiver at once.
void xqMarkupIn::readGroup()
{
    beginGroup();
    const TabAlignment tabAlignment = tabAlignment_;
    applyCurrentAttr();
    pushAttr();
    runStart_ = ++index_;
    ++groupDepth_;
    readGroupContent();
    --groupDepth_;
    endGroup();
    popAttr();
    applyCurrentAttr();
    flush(true);
    tabAlignment_ = tabAlignment;
}

// From its prefix on. Afterwards the index is at what is to be read next.
void xqMarkupIn::readControlWord()
{
    const xqString& hexEscape = table_.getText(Token::hexCharacter);
    if (source_.substring(index_++, 2).compareNoCase(hexEscape) == 0) {
        // Takes exactly the apostrophe and two digits, since text may follow without a delimiter:
        // of "\'e9t" the "t" stays. Near the end of the source it may be less.
        xqString word = source_.substring(index_, 3);
        index_ += word.length();
        const MarkupToken id = table_.matchKeyword(word);
        applyProperty(id, word);
        return;
    }

    xqString word;
    // Quotes are dropped, and between them delimiters belong to the word.
    for (bool isQuoted = false; index_ < source_.length(); ++index_) {
        if (getByte() == '"')
            isQuoted = !isQuoted;
        else if (isQuoted || !table_.isDelimiter(getByte()))
            word.appendChar(getByte());
        else
            break;
    }
    if (word.isEmpty()) {
        // The delimiter stands for itself.
        if (const auto c = static_cast<unsigned char>(getByte())) {
            // The character isn't sent yet but joins the next run, so "\{a" becomes one text "{a".
            pendingChars_ += c == '~' ? U'\u00A0' : c;
            ++index_;
        }
        return;
    }

    // Leaves only the value in `word`, such as "-360" of "li-360". An unknown word is passed over,
    // and the text after it is still read.
    const MarkupToken id = table_.matchKeyword(word);
    if (applyProperty(id, word) && skipsGroup(id))
        return skipToGroupEnd();
    // A delimiter that has no meaning of its own is a part of the word.
    const xqMarkupAttr::Syntax& syntax = table_.getSyntax();
    if (const char c = getByte();
        c != syntax.prefix && c != syntax.groupOpen && c != syntax.groupClose)
        ++index_;
}

void xqMarkupIn::skipToGroupEnd()
{
    const xqMarkupAttr::Syntax& syntax = table_.getSyntax();
    // Starts at 1 for the group that it is in, and stops on the closing character, so that
    // `readGroupContent` finds it and ends the group.
    for (std::size_t open = 1; index_ < source_.length(); ++index_) {
        const char c = getByte();
        index_ += c == syntax.prefix; // the next one neither opens nor closes
        open += (c == syntax.groupOpen) - (c == syntax.groupClose);
        if (open == 0)
            return;
    }
}
