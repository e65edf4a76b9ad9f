/*
 * Tests the listeners against a real Java class, which writes down the calls it gets in a static
 * text. The tests call the listeners, then compare what they return and, through heard(), what
 * reached Java. Reading that text also empties it, so each check sees just the calls since the one
 * before.
 */
#include "testing/java.h"

#ifdef ZEL_JAVA

#include <gtest/gtest.h>

#include <thread>

#include "jni/java_listeners.h"
#include "jni/java_text.h"
#include "jni/natives.h"
#include "platform/text.h"
#include "testing/folder.h"

namespace {

// The listeners of an object whose class is album.Answers.
class JavaListeners : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_NE(java, nullptr);
        type = java->FindClass("album/Answers");
        object = java->NewObject(type, java->GetMethodID(type, "<init>", "()V"));
        events = std::make_unique<CDodivListener>(java, object, java->NewStringUTF("album"),
                                                  java->GetStaticMethodID(type, kPostEvent, kPostEventSignature));
        faces = std::make_unique<CFaceDetectListener>(
            java, object, nullptr,
            java->GetStaticMethodID(type, "DetectFaces", "(Ljava/lang/Object;Ljava/lang/String;)Ljava/lang/Object;"));
        // The text is static in Java and outlives a test, so what an earlier one left is thrown
        // away here.
        heard();
    }

    // All since the last question.
    std::string heard() const {
        const jfieldID field = java->GetStaticFieldID(type, "heard", "Ljava/lang/String;");
        const auto text = static_cast<jstring>(java->GetStaticObjectField(type, field));
        java->SetStaticObjectField(type, field, java->NewStringUTF(""));
        return toUtf8(textOf(java, text).value_or(u""));
    }

    JNIEnv* const java = startedJava();
    jclass type = nullptr;
    jobject object = nullptr;
    std::unique_ptr<CDodivListener> events;
    std::unique_ptr<CFaceDetectListener> faces;
};

}  // namespace

// The second thread is unknown to Java until notify attaches it. Its first event ends in an
// exception, and the next one must arrive all the same. The join comes before heard(), so that
// both events are in the text.
TEST_F(JavaListeners, TellEventsFromAnyThread) {
    events->notify(kEventTextClicked, kPageText, 0, u"夏 😀");
    std::thread([this] {
        events->notify(kEventPageShown, -1, 1, nullptr);  // its handler throws
        events->notify(kEventPageShown, 4, 0, nullptr);
    }).join();
    EXPECT_EQ(heard(), "album 20480 3 0 夏 😀\nalbum 8194 -1 1 null\nalbum 8194 4 0 null\n");
    EXPECT_FALSE(java->ExceptionCheck());
}

TEST_F(JavaListeners, AskForFacesAndKeepThem) {
    using Faces = std::vector<__tag_rect>;
    // askedAgain tells whether the second question for the same photo reaches Java too. Only the
    // answer with faces is kept; an empty one, a null, an exception and an object of the wrong
    // type are asked for again.
    const struct {
        const char16_t* photo;
        std::optional<Faces> faces;
        bool askedAgain;
    } cases[] = {
        {u"two 😀", Faces{{10, 20, 50, 80}, {1, 3, 2, 4}}, false},
        {u"none", Faces{}, true},
        {u"null", std::nullopt, true},
        {u"throws", std::nullopt, true},
        {u"text", std::nullopt, true},
    };
    for (const auto& c : cases) {
        for (const bool first : {true, false}) {
            const __tag_rect* found = nullptr;
            int32_t count = 0;
            const bool answered = faces->DetectFaces(c.photo, &found, &count);
            EXPECT_EQ(answered, c.faces.has_value()) << toUtf8(c.photo);
            EXPECT_EQ(Faces(found, found + count), c.faces.value_or(Faces())) << toUtf8(c.photo);
            // Java writes the photo's name once per question, so an empty text means that the
            // cache answered.
            EXPECT_EQ(heard(), first || c.askedAgain ? toUtf8(c.photo) + "\n" : "") << toUtf8(c.photo);
        }
        EXPECT_EQ(faces->IsFacesDetectDone(c.photo), !c.askedAgain);
    }
}

TEST_F(JavaListeners, LeaveAPhotoThatWasSearchedToTheEngine) {
    const __tag_rect face{1, 2, 3, 4};
    const __tag_rect* found = nullptr;
    // Starts at -1 so that the check for 0 proves the count was written.
    int32_t count = -1;
    faces->AddFaceInfo(u"two 😀", nullptr, 0);
    EXPECT_TRUE(faces->DetectFaces(u"two 😀", &found, &count));
    EXPECT_EQ(count, 0);
    faces->AddFaceInfo(u"two 😀", &face, 1);
    ASSERT_TRUE(faces->DetectFaces(u"two 😀", &found, &count));
    // What is handed out outlives a change, and "no faces" forgets none.
    const __tag_rect other{5, 6, 7, 8};
    faces->AddFaceInfo(u"two 😀", &other, 1);
    // The pointer still comes from the question before the change, and reads the thread's own
    // copy.
    EXPECT_EQ(*found, face);
    faces->AddFaceInfo(u"two 😀", nullptr, 0);
    ASSERT_TRUE(faces->DetectFaces(u"two 😀", &found, &count));
    EXPECT_EQ(*found, other);
    // Paths are compared with their case.
    EXPECT_FALSE(faces->IsFacesDetectDone(u"TWO 😀"));
    EXPECT_EQ(heard(), "");
}

// Faces belong to the content of a file and not just to its path: once the file is written anew,
// from 3 bytes to 7, the old answer no longer counts.
TEST_F(JavaListeners, ForgetTheFacesOfAPhotoThatAnotherReplaces) {
    const TestFolder folder;
    const std::string photo = folder / "photo.jpg";
    const __tag_rect face{1, 2, 3, 4};
    writeFile(photo, "one");
    faces->AddFaceInfo(toUtf16(photo).c_str(), &face, 1);
    EXPECT_TRUE(faces->IsFacesDetectDone(toUtf16(photo).c_str()));
    writeFile(photo, "another");
    EXPECT_FALSE(faces->IsFacesDetectDone(toUtf16(photo).c_str()));
}

#endif
