// An object whose layer is a text.

#include "Kv4Prj/objects/kinds.h"

using namespace ProjectEngine;

namespace {

class CKvPrjTextObj final : public CKvObjWithoutFiles<IKvPrjObjText> {
public:
    using CKvObjWithoutFiles::CKvObjWithoutFiles;

    IObject* GetUserImgObj() override { return nullptr; }

    IText* GetPeText() override {
        BOOK_LOG("CKvPrjTextObj::GetPeText");
        IText* text = PH::GetText(GetPeObj());
        BOOK_LOG("CKvPrjTextObj::GetPeText return %p", static_cast<void*>(text));
        return text;
    }

    void GetRichText(CQuvStringW& text) override { text.Release(); }

    void GetText(CQuvStringW& text) override {
        text.Release();
        PH::GetPeTextStr(GetPeText(), text);
    }

    int32_t SetText(const char16_t* words) override {
        BOOK_LOG("CKvPrjTextObj::SetText");
        IText* text = GetPeText();
        // Null words and an object without a text answer 0; an empty string is passed on.
        const bool done = words && text && text->SetText(words);
        BOOK_LOG("CKvPrjTextObj::SetText end");
        return done;
    }

    int32_t SetPlaceholderText(const char16_t* sample) override {
        IText* text = GetPeText();
        return text && text->SetPlaceholderText(sample);
    }

    int32_t IsLimitTextObj() override {
        IText* text = GetPeText();
        // A wrap width of 0 counts as no limit, even for a bounded text.
        return text && text->BBoundsText() && text->GetWrapWidth() > 0;
    }

    int32_t IsTextEdited() override { return GetPropInt(u"Edited", 0); }

    // The date is renewed with each call, also when the flag goes back to 0.
    void SetTextEdited(int32_t edited) override {
        SetPropInt(u"Edited", edited);
        char16_t date[kPathUnits] = {};
        GetDateString(date, u"%yyyy-%mm-dd HH:MM:SS");
        SetPropString(u"Txt_EditDate", date);
    }

    void GetObjRectLimit(__tag_rect& rect, int32_t wholeTextBox) override {
        // IsLimitTextObj has found a text with a positive wrap width, so the code below may use
        // GetPeText without a test of its own. In the other cases the base class answers, and is
        // told that the whole box is not wanted.
        if (!wholeTextBox || !PH::GetPage(GetPeObj()) || !IsLimitTextObj())
            return IKvPrjObjText::GetObjRectLimit(rect, 0);
        Matrix toDisplay;
        CPETransInfoHelper::CalPeObjTransMapInDspPage2(GetPeObj(), toDisplay, true);
        IText* text = GetPeText();
        // The box is the wrap width by the limit height, taken through the map to the display
        // page.
        rect = truncated(boundsOf(scaling(text->GetWrapWidth(), text->GetLimitHeight()) * toDisplay));
    }
};

}  // namespace

// The wrapper comes straight from new, so the caller has to take it over.
IKvPrjObjBase* newText(IObject* object) { return new CKvPrjTextObj(object); }
