/*
 * Offers named questions about a graduation page and its objects on top of a few shared helpers. A
 * deriving class supplies the page through rolePage(), and each question passes a fixed prefix on.
 * The kind of numbering chosen per query decides both whether objects are changed and in which
 * order they are listed.
 */
#pragma once

// The roles in a graduation book. The template's maker gives them through the start of identifiers; up to two digits
// behind it number an object within its role, and some queries store that number as its property "ObjIdx".
// Queries append to the list and answer its size.

#include <cstdint>

#include "Kv4Prj/book/names.h"

class GraduationRoles {
public:
    int32_t IsAssist() { return hasRole("assistBlankPage"); }
    int32_t IsStudent() { return hasRole("Pagestudent"); }
    int32_t IsStudentMyPage() { return hasRole("Pagestume"); }
    int32_t Isteacher() { return hasRole("Pageteacher"); }
    // The test looks at the beginning alone, so longer roles match as well: a page named
    // "Pageclasspic" is also a class page. Ask for the narrower role first where the difference
    // matters.
    int32_t IsClass() { return hasRole("Pageclass"); }
    int32_t IsClasspic() { return hasRole("Pageclasspic"); }
    int32_t IsClassgradpic() { return hasRole("Pageclassgradpic"); }
    int32_t IsClasslast() { return hasRole("Pageclasslast"); }
    // True for "PageschoolInfo", "Pageschoolmotto" and the other names that start the same way,
    // too.
    int32_t IsSchool() { return hasRole("Pageschool"); }
    int32_t IsSchoolInfo() { return hasRole("PageschoolInfo"); }
    int32_t IsSchoolmotto() { return hasRole("Pageschoolmotto"); }
    int32_t IsSchoolhis() { return hasRole("Pageschoolhis"); }
    int32_t IsSschoolpic() { return hasRole("Pageschoolpic"); }
    int32_t IsSchoollead() { return hasRole("Pageschoollead"); }
    int32_t IsTotalInfo() { return hasRole("Pagepreface"); }
    int32_t IsGradInfo() { return hasRole("Pagegradinfo"); }

    // Lists the user photos whatever they are called and changes none of them. In the photo
    // queries below, the prefix "fr" decides about numbering, not about being listed.
    int32_t GetSchoolPicObj(KvObjectList& list) { return queryPhotos(list, Number::None); }
    int32_t GetClassPicObj(KvObjectList& list) { return queryPhotos(list, Number::None); }
    int32_t GetStudentPicObj(KvObjectList& list) { return queryPhotos(list, Number::None); }
    // A photo named "fr02" gets 2 as its number, while one without digits keeps whatever number it
    // had.
    int32_t GetTeacherPicObj(KvObjectList& list) { return queryPhotos(list, Number::WhenGiven); }
    int32_t GetLeadPicObj(KvObjectList& list) { return queryPhotos(list, Number::WhenGiven); }
    // Numbers "fr" photos even without digits, which then get 0.
    int32_t GetNomalPicObj(KvObjectList& list) { return queryPhotos(list, Number::Always); }

    // Uses the same numbering as GetNomalPicObj, so "fr03" and "desc03" both carry 3 and can be
    // matched.
    int32_t GetNomalPicDescObj(KvObjectList& list) { return queryRole(list, "desc", Number::Always); }
    // This and the queries below without a Number argument leave the objects' properties alone.
    int32_t GetStudentNameObj(KvObjectList& list) { return queryRole(list, "name"); }
    int32_t GetStudentEmailObj(KvObjectList& list) { return queryRole(list, "email"); }
    // Objects named "infoname" begin with "info" and are listed here as well.
    int32_t GetStudentInfoObj(KvObjectList& list) { return queryRole(list, "info"); }
    int32_t GetStudentCgtObj(KvObjectList& list) { return queryRole(list, "cgt"); }
    int32_t GetStudentMgtObj(KvObjectList& list) { return queryRole(list, "mgt"); }
    int32_t GetStudentFgtObj(KvObjectList& list) { return queryRole(list, "fgt"); }
    int32_t GetStudentNoneObj(KvObjectList& list) { return queryRole(list, "none"); }
    int32_t GetPrefaceTxtObj(KvObjectList& list) { return queryRole(list, "preface"); }
    int32_t GetHistoryTxtObj(KvObjectList& list) { return queryRole(list, "history"); }
    int32_t GetMottoObj(KvObjectList& list) { return queryRole(list, "motto"); }
    int32_t GetSongObj(KvObjectList& list) { return queryRole(list, "song"); }
    int32_t GetInfoSclTxtObj(KvObjectList& list) { return queryRole(list, "scl"); }
    int32_t GetInfoClsTxtObj(KvObjectList& list) { return queryRole(list, "cls"); }
    int32_t GetInfodepartTxtObj(KvObjectList& list) { return queryRole(list, "depart"); }
    int32_t GetInfomajorTxtObj(KvObjectList& list) { return queryRole(list, "major"); }
    int32_t GetInfonameTxtObj(KvObjectList& list) { return queryRole(list, "infoname"); }
    int32_t GetInfostageTxtObj(KvObjectList& list) { return queryRole(list, "stage"); }
    // Finds the same "desc" objects as GetNomalPicDescObj but stores no number.
    int32_t GetClassTxtObj(KvObjectList& list) { return queryRole(list, "desc"); }
    int32_t GetSchoolTxtObj(KvObjectList& list) { return queryRole(list, "desc"); }

    // Differs from the student query in two ways: digits above 0 are stored, and the list keeps
    // the walk's order instead of reversing it. A caller that switches between the two gets the
    // names the other way round.
    int32_t GetTeacherNameObj(KvObjectList& list) { return queryRole(list, "name", Number::WhenGiven); }
    int32_t GetTeacherEmailObj(KvObjectList& list) { return queryRole(list, "email", Number::WhenGiven); }
    int32_t GetTeacherInfoObj(KvObjectList& list) { return queryRole(list, "info", Number::WhenGiven); }
    int32_t GetTeacherCgtObj(KvObjectList& list) { return queryRole(list, "cgt", Number::WhenGiven); }
    int32_t GetTeacherTgtObj(KvObjectList& list) { return queryRole(list, "tgt", Number::WhenGiven); }
    int32_t GetLeadNameObj(KvObjectList& list) { return queryRole(list, "name", Number::WhenGiven); }
    int32_t GetLeadInfoObj(KvObjectList& list) { return queryRole(list, "info", Number::WhenGiven); }
    int32_t GetLeadCgtObj(KvObjectList& list) { return queryRole(list, "cgt", Number::WhenGiven); }

protected:
    // Protected and not virtual, so an object cannot be deleted through this class.
    ~GraduationRoles() = default;

private:
    // When "ObjIdx" is written. The roles of WhenGiven list from the bottom up, the others from the top down.
    enum class Number { None, WhenGiven, Always };

    // Called anew by each question, so the answers follow the page that the deriving class returns
    // at that moment.
    virtual IKv4PrjPage& rolePage() = 0;
    int32_t hasRole(const char* prefix);
    int32_t queryPhotos(KvObjectList& list, Number number);
    // The default stores nothing, so a new query changes objects only if it asks for it.
    int32_t queryRole(KvObjectList& list, const char* prefix, Number number = Number::None);
    static bool takeRole(IKvPrjObjBase& object, const char* prefix, Number number);
};
