/*
 * Keeps one retailer's settings in memory and copies them out to callers. Read takes over one
 * child of the "setting" element at a time and CreateExtend one "extend" element, each with a mode
 * that tells how to treat what is already held. The plain getters then pass one public field to
 * CopyWString, which fills the caller's buffer. Name and value pairs live apart from the fields in
 * a property list, and the extend records in a list object of their own.
 */
#pragma once

#include "products/catalog/records.h"

namespace OrderProducts {

// The retailer's settings. A catalogue file overwrites what it names; the rest stays from the file before.
class COPRSetting : public OprObject<IOPRSetting> {
public:
    Result GetSymbol(char16_t* symbol) override;
    Result GetCurrency(ESupportedCurrency* code, char16_t* to, uint32_t* room) override;
    // The one-line getters return CopyWString's answer unchanged, so how a buffer that is too
    // small is treated gets decided there, once for all of them.
    Result GetResServerAddr(char16_t* to, uint32_t* room) override { return CopyWString(resourceServer, to, room); }
    Result GetCustomResUrl(char16_t* to, uint32_t* room) override { return CopyWString(customResource, to, room); }
    Result GetCountryCode(char16_t* to, uint32_t* room) override { return CopyWString(countryCode, to, room); }
    // The unique id of the interface is the retailer code of the fields. Whoever changes one has
    // to look for the other name.
    Result GetUniqueID(char16_t* to, uint32_t* room) override { return CopyWString(retailerCode, to, room); }
    Result GetUniqueDesc(char16_t* to, uint32_t* room) override { return CopyWString(retailerDescription, to, room); }
    Result GetLogoUrl(char16_t* to, uint32_t* room) override;
    Result GetLanguage(char16_t* to, uint32_t* room) override { return CopyWString(language, to, room); }
    Result GetHotLine(char16_t* to, uint32_t* room) override { return CopyWString(hotLine, to, room); }
    Result GetLogoOption(uint32_t* option, uint32_t* flags) override;
    Result GetLogoDetail(char16_t* thumbnail, uint32_t* thumbnailCapacity, char16_t* logo, uint32_t* logoCapacity,
                         char16_t* cooperation, uint32_t* cooperationCapacity, uint32_t* alignment) override;
    Result GetAddContent(char16_t* to, uint32_t* room) override { return CopyWString(addContent, to, room); }
    Result GetSyncTitle(char16_t* to, uint32_t* room) override { return CopyWString(syncTitle, to, room); }
    Result GetRetailerEmail(char16_t* to, uint32_t* room) override { return CopyWString(retailerEmail, to, room); }
    Result GetSplashScreen(char16_t* to, uint32_t* room) override { return CopyWString(splashScreen, to, room); }
    Result GetBrandDes(char16_t* to, uint32_t* room) override { return CopyWString(brandDescription, to, room); }
    // Finds what SetPropBuff stored under the same name; both work on m_properties.
    Result GetPropBuff(const char16_t* name, char16_t* to, uint32_t* room) override {
        return m_properties.copy(name, to, room);
    }
    Result GetExtendList(IOurList** list) override { return HandOut<IOurList>(m_extends, list); }

    void SetPropBuff(const char16_t* name, const char16_t* value) { m_properties.set(name, value); }
    Result GetExtendByID(uint32_t id, CExtend** extend);
    // From an "extend" element. Mode 1 changes the record of the same id in place.
    int32_t CreateExtend(const CPubXmlNode& node, int32_t mode);
    // Takes over one child of the "setting" element.
    void Read(const CPubXmlNode& node, int32_t mode);

    // The initial values are what stands here until a file names the setting: kCurrencyOther for
    // the code, 0 for the symbol and the numbers.
    ESupportedCurrency currencyCode = kCurrencyOther;
    CQuvStringW currency;
    // One UTF-16 unit, so "$" fits and a symbol of two letters such as "kr" does not. GetSymbol
    // therefore takes no capacity.
    char16_t symbol = 0;
    CQuvStringW countryCode;
    CQuvStringW retailerCode;
    CQuvStringW retailerDescription;
    CQuvStringW resourceServer;
    CQuvStringW customResource;
    CQuvStringW retailerLogo;  // below the custom resources, as the three of the logo page
    CQuvStringW language;
    CQuvStringW hotLine;
    uint32_t logoOption = 0;
    CQuvStringW thumbnail;
    CQuvStringW logo;
    CQuvStringW cooperationLogo;
    uint32_t alignment = 0;
    uint32_t logoFlags = 0;
    CQuvStringW addContent;
    CQuvStringW syncTitle;
    CQuvStringW retailerEmail;
    CQuvStringW splashScreen;
    CQuvStringW brandDescription;

private:
    void readCurrency(const CQuvStringW& text);
    void readLogoPage(const CPubXmlNode& page);

    PropertyList m_properties;
    // The pointer is const: later files can change what is in the list, but cannot put another
    // list in its place.
    const CKVAutoPtr<COurList> m_extends = MakeOpr<COurList>();
};

}  // namespace OrderProducts
