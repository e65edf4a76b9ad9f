package corvanti.utils;

public class MPoint {
    public int x;
    public int y;

    public MPoint(int x, int y) {
        this.x = x;
        this.y = y;
    }
}
