#pragma once

// The words that the user wrote on a page, for the page that takes its place.

#include <string>
#include <vector>

#include "Kv4Prj/framework/access.h"

struct EditedText {
    std::string name;
    CQuvStringW words;
    bool inPlaceOfDesigners;
};

std::vector<EditedText> editedTextsOn(IKv4PrjPage& page);
// Each goes into the first text of its name that is still free; without one it is left out. What the user wrote in
// place of a designer's own words looks for such ones first, and all else for others.
void carryTexts(const std::vector<EditedText>& edited, IKv4PrjPage& page);
// For a page that goes without another one to take its words.
void logTextsLeftOut(IKv4PrjPage& page, const char* reason);

// The same for all pages inside a book, when they are made anew and filled with its photos.
struct WrittenPage {
    int32_t index;
    std::vector<EditedText> texts;
    std::vector<CQuvStringW> photos;
};
std::vector<WrittenPage> writtenPagesIn(IKv4BookPrj& book);
// Words go with the photos of their page, and without any to the page in its place.
void carryTextsInside(const std::vector<WrittenPage>& written, IKv4BookPrj& book);

// The same for a cover. Its words may stand in front or on the back, on one page or two.
std::vector<EditedText> editedTextsOnCover(IKv4BookPrj& book);
void carryTextsToCover(const std::vector<EditedText>& edited, IKv4BookPrj& book);
