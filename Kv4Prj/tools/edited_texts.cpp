/*
 * Carries the words that users wrote from old pages or covers to new ones. Callers collect the
 * edited texts as copies before they replace a page and carry them afterwards, when the words are
 * matched by name with the texts of the new page. Inside a book the photos decide which page gets
 * which words, so a caption follows its picture. Words that find no place end up in the log.
 */
#include "Kv4Prj/tools/edited_texts.h"

#include <algorithm>

#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/paper/object_edits.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"

using namespace ProjectEngine;

namespace {

constexpr char16_t kEditedKey[] = u"Edited";

std::vector<IObject*> textsOn(IKv4PrjPage& page) {
    std::vector<IObject*> objects;
    PH::EnumPageObjsRecursive(page.AutoGetFgPage(), objects);
    std::erase_if(objects, [](IObject* object) { return !object->IsEnable() || !PH::IsPeObjText(object); });
    return objects;
}

std::vector<IObject*> textsOnCover(IKv4BookPrj& book) {
    std::vector<IObject*> texts;
    for (const BookPagePtr& page : coverPagesOf(book)) std::ranges::copy(textsOn(*page), std::back_inserter(texts));
    return texts;
}

bool hasDesignersWords(IObject* text) { return wrapOuter(text)->GetPropInt(kDesignersWordsKey, 0) != 0; }

std::vector<EditedText> editedOf(const std::vector<IObject*>& all) {
    std::vector<EditedText> texts;
    for (IObject* text : all) {
        CQuvStringW words;
        PH::GetPeTextStr(PH::GetText(text), words);
        // A text that the user emptied isn't carried; the new one keeps the words of its design.
        if (!words.IsEmpty() && wrapOuter(text)->GetPropInt(kEditedKey, 0) != 0)
            texts.push_back({text->GetIdentifier(), words, hasDesignersWords(text)});
    }
    return texts;
}

// False where no free text has its name, or none of its kind.
bool carryIntoOne(std::vector<IObject*>& free, const EditedText& old, bool ofItsKind) {
    const auto text = std::ranges::find_if(free, [&](IObject* any) {
        return isNamed(*any, old.name.c_str()) && (!ofItsKind || hasDesignersWords(any) == old.inPlaceOfDesigners);
    });
    if (text == free.end()) return false;
    if (PH::GetText(*text)->SetText(old.words)) {
        const auto written = wrapOuter(*text);
        // Marked again, because the next change would otherwise pass over these words and lose
        // them.
        written->SetPropInt(kEditedKey, 1);
        written->SetPropInt(kDesignersWordsKey, old.inPlaceOfDesigners);
        free.erase(text);
    } else {
        logLeftOutWords(old.words, "their place is locked");
    }
    // True for a locked place as well: its words are logged already, and false would make
    // carryInto try and log them again.
    return true;
}

void carryInto(std::vector<IObject*> free, std::vector<EditedText> edited) {
    // Several texts may share a name. Each first looks for a place of its own kind, and only in
    // the second round for one with the name alone, so that it doesn't take the place that suits
    // another.
    for (const bool ofTheirKind : {true, false})
        for (auto old = edited.begin(); old != edited.end();)
            old = carryIntoOne(free, *old, ofTheirKind) ? edited.erase(old) : old + 1;
    for (const EditedText& old : edited) logLeftOutWords(old.words, ("no text is named " + old.name).c_str());
}

}  // namespace

std::vector<EditedText> editedTextsOn(IKv4PrjPage& page) { return editedOf(textsOn(page)); }
void carryTexts(const std::vector<EditedText>& edited, IKv4PrjPage& page) { carryInto(textsOn(page), edited); }

void logTextsLeftOut(IKv4PrjPage& page, const char* reason) {
    for (const EditedText& text : editedTextsOn(page)) logLeftOutWords(text.words, reason);
}

std::vector<WrittenPage> writtenPagesIn(IKv4BookPrj& book) {
    std::vector<WrittenPage> written;
    int32_t index = 0;
    for (const BookPagePtr& page : innerPagesOf(book)) {
        if (auto texts = editedTextsOn(*page); !texts.empty()) written.push_back({index, texts, photosOf(*page)});
        ++index;
    }
    return written;
}

void carryTextsInside(const std::vector<WrittenPage>& written, IKv4BookPrj& book) {
    const BookPages pages = innerPagesOf(book);
    if (written.empty() || pages.empty()) return;
    std::vector<std::vector<CQuvStringW>> photos;
    for (const BookPagePtr& page : pages) photos.push_back(photosOf(*page));
    // Gathered by page first: carryTexts starts with all texts of a page free, so a second call
    // for the same page could overwrite the words of the first.
    std::vector<std::vector<EditedText>> texts(pages.size());
    for (const WrittenPage& old : written) {
        // The first page that shows any of the old page's photos wins. Without one, the words stay
        // at their index, held to the last page: index 9 in a book of six pages goes to 5.
        const auto place = std::ranges::find_if(photos, [&old](const std::vector<CQuvStringW>& shown) {
            return std::ranges::find_first_of(shown, old.photos) != shown.end();
        });
        const size_t index =
            place != photos.end() ? place - photos.begin() : std::min<size_t>(old.index, pages.size() - 1);
        std::ranges::copy(old.texts, std::back_inserter(texts[index]));
    }
    for (size_t index = 0; index < pages.size(); ++index) carryTexts(texts[index], *pages[index]);
}

std::vector<EditedText> editedTextsOnCover(IKv4BookPrj& book) { return editedOf(textsOnCover(book)); }
void carryTextsToCover(const std::vector<EditedText>& edited, IKv4BookPrj& book) {
    carryInto(textsOnCover(book), edited);
}
