#pragma once

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/uitcore.h"

#include <array>
#include <memory>
#include <vector>

class CPeluKWTDialog;
class CSymbologyCustomParamsDialog;

// A parameter set says how a symbol is drawn. It is a cabinet with the texts "Name", "Description"
// and "Symbology", the integers "XSymWidth" and "XSymHeight" in 300ths of an inch and "ECC", and
// "PMA_Reserved" when it is built in. A collection holds sets under "0", "1" and so on.

// One line of a set's description.
struct ParamRow {
    enum Number : std::int32_t { xDimension, rowHeight, errorCorrection };

    Number number;
    CAS::Text label;
    CAS::Text value;
};

// Knows the symbologies "PDF417", "QRCode" and "DataMatrix". Their names count in any letter case;
// any other throws UnknownSymbologyException.
class CSymbologyDispatcher {
public:
    struct UnknownSymbologyException { };

    // Moves a symbology's values between a set and the items of a dialog.
    class EditParamsHelper {
    public:
        virtual ~EditParamsHelper() = default;
        virtual void initDialog(CPeluKWTDialog& dialog, const CAS::Cab& set) const; // loads too
        virtual void loadValues(CPeluKWTDialog& dialog, const CAS::Cab& set) const;
        virtual void saveValues(CPeluKWTDialog& dialog, CAS::Cab& set) const;
        DialogItem getGroupItem(CPeluKWTDialog& dialog) const;

    protected:
        EditParamsHelper(ItemId xDimensionItem, ItemId groupItem)
            : xDimensionItem_(xDimensionItem)
            , groupItem_(groupItem)
        {
        }

    private:
        ItemId xDimensionItem_;
        ItemId groupItem_;
    };

    static std::array<Atom, 3> getSymbologies();
    static Atom getDefaultSymbology();
    // The registry's own spelling.
    static Atom resolveSymbology(Atom symbology);
    static Atom findSymbology(const CAS::Text& name); // Atom::none for an unknown one
    static UIStringId getDisplayNameId(Atom symbology);

    static std::unique_ptr<CSymbologyCustomParamsDialog> createCustomParamsDialog(
        Atom symbology, const CAS::Cab& set);
    static std::unique_ptr<EditParamsHelper> createEditParamsHelper(Atom symbology);

    static void buildReservedSets(CAS::Cab& collection);
    // Gives the set the numbers of the built-in one that has this name; false when there is none.
    static bool applyReservedDefaults(Atom symbology, std::int32_t nameId, CAS::Cab& set);
    // Appends what the set holds, even where that is out of bounds.
    static void describeParams(Atom symbology, const CAS::Cab& set, std::vector<ParamRow>& rows);
};

// Whatever their letter case.
bool TextsMatchNormalized(const CAS::Text& a, const CAS::Text& b);
bool SymbologyTextMatchesAtom(const CAS::Text& text, Atom symbology);

// So many 300ths of an inch, in the unit and the number format that the person prefers.
CAS::Text FormatSymbolDimension(std::int32_t value);

// By "ECC".
inline constexpr std::string_view qrCodeLevels = "LMQH";
